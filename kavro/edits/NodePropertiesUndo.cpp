/*
 * Keeps a list of undo records and plays it back from the last one to the first.
 */
#include "kavro/edits/NodePropertiesUndo.h"

#include "kavro/framework/KavroDoc.h"

#include <utility>

namespace {

class DefaultLightUndo : public KV_UndoOperation {
public:
    void undo() override {
        KV_LevelEntityRadiosityLight::getDefaultRLightProperties() = m_properties;
        destroy();
    }

private:
    // The old value is taken when the record is created, so the record must exist before the
    // default changes.
    KV_RLightProperties m_properties = KV_LevelEntityRadiosityLight::getDefaultRLightProperties();
};

} // namespace

KV_NodePropertiesUndo::~KV_NodePropertiesUndo() {
    for (KV_UndoOperation* record : m_records) record->destroy();
}

void KV_NodePropertiesUndo::keepDefaultLight() { m_records.push_back(R_new<DefaultLightUndo>()); }

void KV_NodePropertiesUndo::undo() {
    // Emptying the member first keeps the destructor from destroying records again that ended
    // themselves in undo().
    for (std::vector<KV_UndoOperation*> records = std::exchange(m_records, {}); !records.empty();
         records.pop_back())
        records.back()->undo();
    destroy();
}
