#pragma once

#include "runtime/zonestore/ArrayContainer.h"
#include "runtime/zonestore/DynamicMesh.h"
#include "runtime/zonestore/StaticMesh.h"

#include <map>

class X_LevelDBMeshPolygonContainer
    : public X_LevelDBLevelContainer<X_LevelDBIndexedObjectContainer<X_LevelDBMeshPolygon>> {
public:
    using X_LevelDBLevelContainer::X_LevelDBLevelContainer;

    void setPool(X_LevelDBMeshPolygon::VertexPool* pool);
    // Replaces what is here by copies that lie in the same pool.
    void copyPolygons(const X_LevelDBMeshPolygonContainer& other);

    // The light that a polygon gives off before any is calculated; black when nobody told.
    const M_Vector3& getInitialRadiosity(int polygon) const;
    void freeSourceData() { m_initialRadiosities.clear(); }

protected:
    void setInitialRadiosities(const std::map<int, M_Vector3>& radiosities) {
        m_initialRadiosities = radiosities;
    }
    void adopt(X_LevelDBMeshPolygon& polygon) override;

private:
    X_LevelDBMeshPolygon::VertexPool* m_pool = nullptr;
    std::map<int, M_Vector3> m_initialRadiosities;
};

// Meshes with the pool in which the vertices of their polygons lie. It stands in the file ahead of them.
template <class Keyed> class X_LevelDBMeshContainer : public X_LevelDBLevelContainer<Keyed> {
    using Base = X_LevelDBLevelContainer<Keyed>;

public:
    using Base::Base;

    void destruct() override {
        Base::destruct();
        m_pool.clear();
    }
    X_LevelDBMeshPolygon::VertexPool& getPool() { return m_pool; }

protected:
    void adopt(typename Keyed::Element& mesh) override {
        Base::adopt(mesh);
        mesh.setPool(&m_pool);
    }
    void read(R_MemoryFile& file, typename Base::Load form) override {
        this->allocateData(0); // the old meshes go before their vertices
        file.readTag(R_MemoryFile::TypeList);
        m_pool.resize(file.readCount(sizeof(X_LevelDBMeshPolygon::Vertex)));
        file.read(m_pool.data(), unsigned(m_pool.size() * sizeof(X_LevelDBMeshPolygon::Vertex)));
        Base::read(file, form);
    }
    void write(R_MemoryFile& file, typename Base::Save form) const override {
        file.writeTag(R_MemoryFile::TypeList);
        file.writeCount(m_pool.size());
        file.write(m_pool.data(), unsigned(m_pool.size() * sizeof(X_LevelDBMeshPolygon::Vertex)));
        Base::write(file, form);
    }

private:
    X_LevelDBMeshPolygon::VertexPool m_pool;
};

class X_LevelDBStaticMeshContainer
    : public X_LevelDBMeshContainer<X_LevelDBIndexedObjectContainer<X_LevelDBStaticMesh>> {
    using X_LevelDBMeshContainer::X_LevelDBMeshContainer;
};
class X_LevelDBDynamicMeshContainer
    : public X_LevelDBMeshContainer<X_LevelDBNamedObjectContainer<X_LevelDBDynamicMesh>> {
    using X_LevelDBMeshContainer::X_LevelDBMeshContainer;
};
