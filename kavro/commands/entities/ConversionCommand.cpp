/*
 * Runs a conversion for the selection: it asks the user, picks the meshes that KV_canConvert
 * accepts, and converts them within one undo step. For triggers it then opens the property sheet
 * on just these meshes. The kind is fixed when the command is made, so each kind needs a command
 * object of its own.
 */
#include "kavro/commands/entities/ConversionCommand.h"

#include "kavro/framework/KavroDoc.h"
#include "platform/mfc/MessageBox.h"

#include <algorithm>
#include <iterator>

static bool confirms(const char* question) {
    return AfxMessageBox(question, MB_YESNO | MB_ICONQUESTION) == IDYES;
}

// The number is the position in KV_MeshKind: 1 gives Trigger and the name "Make Trigger".
KV_MakeDynamicOrStaticCommand::KV_MakeDynamicOrStaticCommand(int kind) : m_kind(KV_MeshKind(kind)) {
    m_name = m_kind == KV_MeshKind::Dynamic   ? "Make Dynamic"
             : m_kind == KV_MeshKind::Trigger ? "Make Trigger"
                                              : "Make Static";
    m_viewer.setApplyDefaults(true);
}

// One mesh that can be converted is enough; execute() leaves out the rest of the selection.
bool KV_MakeDynamicOrStaticCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && std::ranges::any_of(document->accessSelection()->getEntities(),
                                           [&](const auto* entity) { return KV_canConvert(entity, m_kind); });
}

KV_CommandResult KV_MakeDynamicOrStaticCommand::execute(KV_CommandParams*) {
    // A property sheet still open from the last run has to finish first, since the command has
    // only one.
    if (!m_viewer.finish()) return KV_NOT_EXECUTED;
    if (m_kind == KV_MeshKind::Dynamic && !confirms("Make dynamic; sure?")) return KV_NOT_EXECUTED;
    if (m_kind == KV_MeshKind::Static && !confirms("Make static; sure?")) return KV_NOT_EXECUTED;
    // No is an answer here and does not cancel; the conversion goes on without the lightmaps.
    const bool keepLightmaps = m_kind == KV_MeshKind::Dynamic && confirms("Keep lightmaps?");

    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    std::vector<KV_LevelEntity*> meshes;
    std::ranges::copy_if(document.accessSelection()->getEntities(), std::back_inserter(meshes),
                         [&](const KV_LevelEntity* entity) { return KV_canConvert(entity, m_kind); });
    {
        // The scope ends before the property sheet opens, so the conversion is a complete step by
        // then and the sheet works with a record of its own.
        const KV_UndoScope step(document.getUndoStack(), this);
        KV_convertMeshes(meshes, m_kind, keepLightmaps);
    }
    if (m_kind == KV_MeshKind::Trigger) {
        m_viewer.setUndoRecord(R_new<KV_NodePropertiesUndo>(this));
        m_sheet.showOnly(meshes); // whatever else is selected keeps what it has
        m_viewer.show(m_sheet, true);
    }
    return KV_DOCUMENT_CHANGED;
}
