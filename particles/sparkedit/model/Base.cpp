/*
 * Copies, stores and pastes what editable objects have in common: name, value and curves. Derived
 * classes register their curves through addGraphs, and assign pairs them by position. The
 * clipboard carries the same record as a document.
 */
#include "particles/sparkedit/model/Base.h"

#include "particles/sparkedit/model/Records.h"

#include <cstring>

void PSE_Base::addGraphs(std::initializer_list<T_GraphEdit*> graphs) {
    for (T_GraphEdit* graph : graphs) graph->reset();
    m_graphs.insert(m_graphs.end(), graphs);
}

// Uses are counted where the object lives.
void PSE_Base::assign(const PSE_Base& other) {
    name = other.name;
    value = other.value;
    isNew = false;
    for (std::size_t i = 0; i < m_graphs.size(); ++i) *m_graphs[i] = *other.m_graphs[i];
}

void PSE_Base::store(CArchive& archive) const { archive << PSE_BaseRecord << name << useCount << value; }

void PSE_Base::load(CArchive& archive) {
    PSE_readRecordStart(archive, PSE_BaseRecord);
    // Read only to get past it; a loaded document counts its uses anew from the emissions.
    int storedUses;
    archive >> name >> storedUses >> value;
}

platform::GlobalMemory PSE_Base::copyToGlobalMemory() const {
    const std::vector<unsigned char> bytes = PSE_store(*this);
    const platform::GlobalMemory memory = platform::allocateGlobal(bytes.size());
    if (!memory) R_throw<R_MemoryException_Allocation>();
    std::memcpy(platform::lockGlobal(memory), bytes.data(), bytes.size());
    return memory;
}

void PSE_Base::pasteFromGlobalMemory(platform::GlobalMemory memory) {
    CMemFile file(platform::lockGlobal(memory), static_cast<unsigned>(platform::globalSize(memory)));
    CArchive archive(&file, CArchive::load);
    // Reading goes into a clone, so a record that breaks off halfway cannot leave this object half
    // changed.
    const std::unique_ptr<PSE_Base> pasted = clone();
    pasted->load(archive);
    assign(*pasted);
}
