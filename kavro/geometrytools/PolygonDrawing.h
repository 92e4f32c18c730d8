#pragma once

#include "outside/mathgfx/PlanarSpace3.h"
#include "outside/maths/Vector3.h"
#include "scenedoc/entities/Reference.h"

#include <memory>

class KV_Command;
class KV_LevelEntity;
class KV_LevelEntityMesh;
class KV_Material;
class KV_Polygon;
class MFC_KavroDoc;

// Lays the texture of something new out in the size of its material, or without one in that of the document.
void fitNewTexture(M_PlanarSpace3d& space, const MFC_KavroDoc& document, const KV_Material* material);

// The outline of a new mesh while it is drawn on the grid, corner by corner. Until it is finished the mesh
// stays outside of the level, so that nothing else works on half a polygon and no file holds one. Points are
// in the world.
class KV_PolygonDrawing {
public:
    explicit KV_PolygonDrawing(MFC_KavroDoc& document);
    ~KV_PolygonDrawing();

    bool isAlive() const; // its level is still open
    // Whether the outline may go on to a point, without touching what is drawn already.
    bool mayContinueTo(const M_Vector3d& point) const;
    bool addCorner(const M_Vector3d& point); // false, and nothing has happened, when it may not
    void removeLastCorner();
    int getCornerCount() const;
    const M_Vector3d& getLastCorner() const;
    KV_Polygon& getPolygon() const { return *m_polygon; }

    double getThickness() const; // of the solid that it becomes: a step of the grid
    bool canClose() const;
    // Makes a solid, or the polygon alone, paints it and puts it into the level, selected, as one step.
    KV_LevelEntityMesh* finish(bool flat, KV_Command* command);

private:
    bool isFree(const M_Vector3d& from, const M_Vector3d& to) const;
    void closeFlat();
    void closeSolid(double thickness);
    void scaleTextures() const;

    MFC_KavroDoc& m_document;
    KV_Reference<KV_LevelEntity> m_level;
    std::unique_ptr<KV_LevelEntityMesh> m_mesh;
    KV_Polygon* m_polygon;
};
