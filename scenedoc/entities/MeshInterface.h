#pragma once

class KV_MeshProperties;

// What the two kinds of mesh entity have in common.
class KV_MeshInterface {
public:
    virtual ~KV_MeshInterface() = default;
    virtual void setDynamic(bool dynamic) = 0; // the flag alone
    virtual bool isDynamic() const = 0;
    virtual void makeDynamic(bool keepLit) = 0;
    virtual void makeStatic() = 0;
    virtual void setMeshProperties(const KV_MeshProperties& properties) = 0;
    virtual const KV_MeshProperties& getMeshProperties() const = 0;
    virtual void updateMaterialRefCounts(bool add) = 0;
};
