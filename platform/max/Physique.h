#pragma once

#include "platform/max/Node.h"

#include <map>

// The modifier that lets bones carry the vertices of a mesh, and the way exporters ask it for its weights.
namespace max {

inline constexpr Class_ID PHYSIQUE_CLASS_ID{0x00100, 0};
inline constexpr DWORD I_PHYINTERFACE = 0x00100100;
inline constexpr int RIGID_TYPE = 1, RIGID_BLENDED_TYPE = 5;

class IPhyVertexExport {
public:
    virtual ~IPhyVertexExport() = default;
    virtual int GetVertexType() = 0;
};
class IPhyRigidVertex : public IPhyVertexExport { // RIGID_TYPE
public:
    virtual INode* GetNode() = 0;
};
class IPhyBlendedRigidVertex : public IPhyVertexExport { // RIGID_BLENDED_TYPE
public:
    virtual int GetNumberNodes() = 0;
    virtual INode* GetNode(int i) = 0;
    virtual float GetWeight(int i) = 0;
};

class IPhyContextExport {
public:
    virtual ~IPhyContextExport() = default;
    virtual void ConvertToRigid(bool convert) = 0;
    virtual void AllowBlending(bool allow) = 0;
    virtual int GetNumberVertices() = 0;
    virtual IPhyVertexExport* GetVertexInterface(int i) = 0;
    virtual void ReleaseVertexInterface(IPhyVertexExport* vertex) = 0;
};

class IPhysiqueExport {
public:
    virtual ~IPhysiqueExport() = default;
    virtual IPhyContextExport* GetContextInterface(INode* node) = 0; // null for a node without this modifier
    virtual void ReleaseContextInterface(IPhyContextExport* context) = 0;
};

// Whoever builds a scene fills in the bones, with where they stood when the mesh was tied to them, and for
// each vertex those that carry it.
class Physique : public Modifier, public IPhysiqueExport {
public:
    struct Influence {
        INode* bone;
        float weight;
    };
    std::map<const INode*, Matrix3> meshToBone; // places in the mesh as places in the bone, when it was tied
    std::vector<std::vector<Influence>> vertices;

    Class_ID ClassID() override { return PHYSIQUE_CLASS_ID; }
    void GetClassName(std::string& name) override { name = "Physique"; }
    void* GetInterface(DWORD id) override {
        return id == I_PHYINTERFACE ? static_cast<IPhysiqueExport*>(this) : nullptr;
    }
    void ModifyObject(TimeValue t, TriObject& object) override;

    IPhyContextExport* GetContextInterface(INode* node) override;
    void ReleaseContextInterface(IPhyContextExport* context) override { delete context; }
};

} // namespace max
