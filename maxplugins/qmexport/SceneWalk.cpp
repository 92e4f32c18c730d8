/*
 * Walks the scene from node to node, picks what is exported and works out where it stands.
 * prepareNode gathers the materials, the name and the skin weights of one node. convertNode goes
 * down the tree, hands each object to the exporter for its kind and ends the whole walk on a
 * cancel or an error. The records take their places from a chain of functions: world transform,
 * then relative to the next exported parent, then into the engine's axes and scale.
 */
#include "maxplugins/qmexport/SceneExport.h"

#include <numbers>

using namespace max;

static constexpr Class_ID targetClass{0x1020, 0}; // what cameras and lights look at

void QMSceneExport::prepareNode(INode* node) {
    if (node->IsRootNode() || !isNodeExported(node)) return;
    if (m_options.m_bMaterials) collectMaterials(node);
    // The insertion fails if the name is already there. Nodes left out as hidden have returned
    // above, so they do not take up a name.
    if (!m_names.insert(node->GetName()).second)
        addError("Two objects have a same name: %s", node->GetName());
    if (m_options.m_bSkinning) collectSkinWeights(node);
}

void QMSceneExport::showProgress(const char* title, const INode* node) {
    ++m_iNodesDone;
    m_ip->ProgressUpdate(int(100.0 * m_iNodesDone / m_iNodeCount), false,
                         CString(title) + " \"" + node->GetName() + "\"");
}

bool QMSceneExport::convertNode(INode* node) {
    showProgress("Geometry for", node);
    // The title is shown before this question, so a cancelled node still appears in the progress.
    // The false passes up through all callers, and no sibling is visited afterwards.
    if (m_ip->GetCancel() || m_bErrors) return false;
    if (Object* const object = evaluate(node)) {
        switch (object->SuperClassID()) {
        case GEOMOBJECT_CLASS_ID:
            if (m_options.m_bGeometry) exportMesh(node);
            break;
        case CAMERA_CLASS_ID:
            if (m_options.m_bCameras) exportCamera(node);
            break;
        case LIGHT_CLASS_ID:
            if (m_options.m_bLights) convertLight(node);
            break;
        case SHAPE_CLASS_ID:
            break;
        case HELPER_CLASS_ID:
            if (m_options.m_bHelpers) convertHelper(node);
            break;
        default:
            if (isNodeExported(node))
                addMessage("WARNING: Unknown object: \"%s\" of type %s", node->GetName(),
                           classNameOf(object).c_str());
        }
    }
    // Children are visited even if the node has no object or its kind is switched off.
    for (int i = 0; i < node->NumberOfChildren(); ++i)
        if (!convertNode(node->GetChildNode(i))) return false;
    return true;
}

bool QMSceneExport::isNodeExported(const INode* node) const {
    return !(m_options.m_bRemoveHiddenObjects && node->IsNodeHidden());
}

std::string QMSceneExport::classNameOf(Object* object) {
    std::string name;
    object->GetClassName(name);
    return name.empty() ? "Unknown" : name;
}

Object* QMSceneExport::evaluate(const INode* node) const { return node->EvalWorldState(m_startTime).obj; }

bool QMSceneExport::isGeometry(Object* object) {
    return object && object->ClassID() != targetClass &&
           (object->SuperClassID() == GEOMOBJECT_CLASS_ID || object->SuperClassID() == SHAPE_CLASS_ID);
}

// Groups are only a help for the artist.
INode* QMSceneExport::findExportedParent(const INode* node) const {
    INode* parent = node->GetParentNode();
    // The walk stops at the root, which is the answer for top nodes. Only the root itself would
    // give null, so callers must not pass it.
    while (parent && !parent->IsRootNode() &&
           (parent->IsGroupMember() || parent->IsGroupHead() || !isNodeExported(parent)))
        parent = parent->GetParentNode();
    return parent;
}

// In the scene z points up, in the engine y does. Within a hierarchy the root alone is turned, and everything
// below it follows.
Matrix3 QMSceneExport::getNodeWorldTransform(const INode* node, TimeValue t) const {
    static const Matrix3 yUp = RotateXMatrix(-std::numbers::pi / 2),
                         zUp = RotateXMatrix(std::numbers::pi / 2);
    const Matrix3 world = m_options.m_bPivotAsMeshCenter
                              ? node->GetNodeTM(t)
                              : Inverse(getObjectOffset(node)) * node->GetObjectTM(t);
    if (!m_options.m_bRetainHierarchies) return world * yUp;
    // A top node is multiplied by the inverse of this, and the inverse of zUp is yUp. So it gets
    // the same turn as in the flat case above.
    return node->IsRootNode() ? world * zUp : world;
}

Matrix3 QMSceneExport::getNodeExportTransform(const INode* node, TimeValue t) const {
    Matrix3 m = getNodeWorldTransform(node, t);
    if (m_options.m_bRetainHierarchies) m *= Inverse(getNodeWorldTransform(findExportedParent(node), t));
    // From the right-handed space of the scene to the left-handed one of the engine: z is mirrored on both
    // sides.
    for (int row = 0; row < 4; ++row) m[row].z = -m[row].z;
    // The loop negated the z column, translation included, and this negates the z row. The element
    // in both keeps its sign; a translation of (0, 0, 3) becomes (0, 0, -3).
    m[2] = -m[2];
    // Only the translation is scaled, the axes keep their length.
    m.translation *= double(m_options.m_fScale);
    return m;
}

void QMSceneExport::fillNodeRecord(QM2::NodeChunk& record, const INode* node) const {
    record.name = node->GetName();
    record.transform = M_Matrix4x3(getNodeExportTransform(node, m_startTime));
    record.extraText = node->GetUserPropBuffer();
    const INode* const parent = findExportedParent(node);
    record.hasParent = !parent->IsRootNode() && m_options.m_bRetainHierarchies;
    // The name is given even when hierarchies are not retained; hasParent alone tells whether the
    // transform is relative.
    record.parentName = parent->IsRootNode() ? "" : parent->GetName();
}
