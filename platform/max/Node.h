#pragma once

#include "platform/max/Material.h"
#include "platform/max/Object.h"

#include <memory>

namespace max {

// A place in the scene with an object in it. Whoever builds a scene fills in the members without a getter;
// the object and the material are references, and end with the last node that has them.
class INode : public ReferenceMaker {
public:
    explicit INode(std::string name = "Scene Root") : m_name(std::move(name)) {}
    ~INode() override;

    std::function<Matrix3(TimeValue)>
        transform; // within the parent; without one it stands where the parent does
    std::function<float(TimeValue)> visibility; // 1 without one
    Interval timeRange = NEVER;                 // in which the node is animated
    // The object's place within the node.
    Point3 objOffsetPos;
    Quat objOffsetRot;
    ScaleValue objOffsetScale;
    std::string userProperties;
    bool isHidden = false, isGroupHead = false, isGroupMember = false, inheritsVisibility = true;

    INode& AddChild(std::string name);
    void SetObjectRef(Object* object) { ReplaceReference(0, object); }
    void SetMtl(Mtl* material) { ReplaceReference(1, material); }

    const char* GetName() const { return m_name.c_str(); }
    void SetName(std::string name) { m_name = std::move(name); }
    bool IsRootNode() const { return !m_parent; }
    INode* GetParentNode() const { return m_parent; }
    int NumberOfChildren() const { return int(m_children.size()); }
    INode* GetChildNode(int i) const { return m_children[std::size_t(i)].get(); }

    Matrix3 GetNodeTM(TimeValue t) const;
    Matrix3 GetObjectTM(TimeValue t) const;
    Point3 GetObjOffsetPos() const { return objOffsetPos; }
    Quat GetObjOffsetRot() const { return objOffsetRot; }
    ScaleValue GetObjOffsetScale() const { return objOffsetScale; }

    Object* GetObjectRef() const { return m_object; }
    ObjectState EvalWorldState(TimeValue t, bool evalHidden = true) const;
    Mtl* GetMtl() const { return m_material; }

    bool IsNodeHidden() const { return isHidden; }
    bool IsGroupHead() const { return isGroupHead; }
    bool IsGroupMember() const { return isGroupMember; }
    bool GetInheritVisibility() const { return inheritsVisibility; }
    float GetLocalVisibility(TimeValue t) const { return visibility ? visibility(t) : 1; }
    float GetVisibility(TimeValue t) const; // with that of the ancestors, as far as it is inherited
    Interval GetTimeRange(DWORD) const { return timeRange; }
    const std::string& GetUserPropBuffer() const { return userProperties; }

    SClass_ID SuperClassID() override { return 1; }
    int NumRefs() override { return 2; }
    RefTargetHandle GetReference(int i) override;
    void SetReference(int i, RefTargetHandle target) override;

private:
    std::string m_name;
    INode* m_parent = nullptr;
    std::vector<std::unique_ptr<INode>> m_children;
    Object* m_object = nullptr;
    Mtl* m_material = nullptr;
};

} // namespace max
