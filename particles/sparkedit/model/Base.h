#pragma once

#include "curvelib/GraphEdit.h"
#include "platform/mfc/String.h"
#include "platform/services/GlobalMemory.h"

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <vector>

class CArchive;

// Something of an effect that has a name, values and curves, and is edited in a page of its own.
//
// Curves are members, so a window may point to one for as long as the object lives: assign() and load() write
// into them.
class PSE_Base {
public:
    virtual ~PSE_Base() = default;
    PSE_Base& operator=(const PSE_Base&) = delete; // assign()

    virtual std::unique_ptr<PSE_Base> clone() const = 0;
    virtual void setDefaults() = 0;
    virtual void assign(const PSE_Base& other);                       // of the same class
    virtual const char* getClipboardFormatName() const { return ""; } // empty when it cannot be copied

    // The record in a document. Throws CArchiveException for what is none, and for a version that is not
    // known.
    virtual void store(CArchive& archive) const;
    virtual void load(CArchive& archive);

    // The same record on its way through the clipboard; the caller frees it. What cannot be pasted throws and
    // changes nothing.
    platform::GlobalMemory copyToGlobalMemory() const;
    void pasteFromGlobalMemory(platform::GlobalMemory memory);

    // In the order in which the page shows them.
    const std::vector<T_GraphEdit*>& getGraphs() const { return m_graphs; }

    CString name;
    int useCount = 0;        // emissions that use it; PSE_Configuration::countUses tells
    std::uint32_t value = 0; // kept as read

    // In no file:
    bool isNew = false;                   // made, and not yet taken over from its page
    unsigned identity = ++s_lastIdentity; // what undo brings back has that of before

protected:
    explicit PSE_Base(const char* name) : name(name) {}
    PSE_Base(const PSE_Base&) = delete;

    void addGraphs(std::initializer_list<T_GraphEdit*> graphs); // with the nodes of a new object

    std::vector<T_GraphEdit*> m_graphs;

private:
    inline static unsigned s_lastIdentity = 0;
};
