#pragma once

#include "kavro/framework/CommandItem.h"

class MFC_KavroDoc;

// What the panes of the editor have in common. The main frame sends keys and commands to the one with the
// focus.
class KV_KavroView {
public:
    virtual ~KV_KavroView() = default;
    virtual int getViewKind() const = 0; // KV_ViewKind
    virtual void executeViewCommand(unsigned id) = 0;
    virtual void onActivate() {}
    virtual void attachDocument(MFC_KavroDoc*) {} // a new one, before it tells its observers
};
