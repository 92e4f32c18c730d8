/*
 * Runs a boolean operation on two meshes as a sub mode. Entering it keeps the mesh active at that
 * moment as the first operand, and a left click takes the mesh active then as the second and hands
 * both to performBoolean. A refusal leaves the mode running for another click, while success and
 * failure end it.
 */
#include "kavro/geometrytools/BooleanOperationMode.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainModes.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/geometrytools/BooleanOperation.h"
#include "kavro/geometrytools/PolygonPlane.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"

// The kind must be 0, 1 or 2, as it indexes the table unchecked. The constructor casts the same
// number to m_kind, which picks the text in getNextStep(), so both tables have to keep one order.
static const char* nameOf(int kind) {
    static const char* const names[] = {"Union", "Difference", "Intersection"};
    return names[kind];
}

KV_BooleanOperationMode::KV_BooleanOperationMode(int kind)
    : KV_SubMode(210, CString("Boolean Operation - ") + nameOf(kind)), m_kind(KV_BooleanKind(kind)) {
    m_shortHelp = CString("Computes the ") + CString(nameOf(kind)).MakeLower() + " of two meshes.";
}

bool KV_BooleanOperationMode::canExecute() { return getActiveMesh() != nullptr; }

KV_CommandResult KV_BooleanOperationMode::execute(KV_CommandParams*) {
    KV_ModeMgr::instance().enterSubMode(this);
    return KV_DONE;
}

void KV_BooleanOperationMode::enter() {
    KV_SubMode::enter();
    m_first = getActiveMesh();
}

CString KV_BooleanOperationMode::getNextStep() const {
    static const char* const steps[] = {
        "Click the object to unite with \"%s\". Escape leaves.",
        "Click the object from which \"%s\" is to be cut. Escape leaves.",
        "Click the object that is to keep only what lies in \"%s\". Escape leaves."};
    CString text;
    // Without a first mesh there is no name to put in, so the prompt is just what
    // describeHiddenRooms() gives.
    if (m_first) text.Format(steps[static_cast<int>(m_kind)], m_first->getName().GetString());
    return describeHiddenRooms() + text;
}

void KV_BooleanOperationMode::onMouseButton(UINT message, unsigned, int, int) {
    if (message != WM_LBUTTONDOWN) return;
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // An undo may have taken the first mesh away meanwhile.
    if (!document || !m_first || !m_first->isParent(document->accessLevel()))
        return KV_ModeMgr::instance().exitSubMode();
    // With nothing active at the click the mode goes on waiting.
    KV_LevelEntityMesh* const second = getActiveMesh();
    if (!second) return;
    const KV_BooleanOutcome outcome =
        performBoolean(static_cast<KV_LevelEntityMesh&>(*m_first), *second, m_kind, this);
    if (outcome != KV_BooleanOutcome::Refused) KV_ModeMgr::instance().exitSubMode();
}
