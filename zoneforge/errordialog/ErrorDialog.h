#pragma once

#include "platform/windows/Dialog.h"

#include <string>

namespace zoneforge {

// The exporter's list of errors, in a library of its own: console programs link the exporter. OK closes it,
// its other button opens the list in an editor.
class ErrorDialog : public CDialog {
public:
    explicit ErrorDialog(const std::string& text);

    // For setErrorDialogCallback.
    static bool show(const std::string& text) { return ErrorDialog(text).DoModal() == IDOK; }

protected:
    BOOL OnInitDialog() override;

private:
    std::string m_text;
};

} // namespace zoneforge
