#pragma once

#include "bedrock/MemoryFile.h"
#include "curvelib/GraphCurve.h"
#include "outside/mathgfx/Image.h"
#include "runtime/bodysim/tests/Fixtures.h"
#include "runtime/zonert/LevelFormat.h"
#include "runtime/zonert/LevelMaterialInfo.h"
#include "testkit/Streams.h"

#include <string>

// A small level in the form that a version of the exporter gave it: two rooms with an exit between them, a
// door and its twin, triggers, and one of everything else.
class LevelFile {
public:
    explicit LevelFile(int version = X_LevelFormat::Version) : m_version(version), file(8192) {}

    std::string write() {
        writeMaterials();
        writeRooms();
        writeObjects();
        writeFSMs();
        writeTriggers();
        writeDynamicMeshes();
        if (m_version >= 28) writeMirror();

        R_MemoryFile whole(8192);
        whole.write(X_LevelFormat::Mark, sizeof X_LevelFormat::Mark);
        whole << m_version << int(m_pool.size());
        whole.write(m_pool.data(), unsigned(m_pool.size()));
        whole << 40.0f;
        whole.write(file.getAddress(), file.getSize());
        return testkit::bytesOf(whole);
    }

    int firstParent = -1;           // the state machine that carries the first one
    bool triggersHaveNumber = true; // before their geometries, like everything else up to version 28
    int waypoints = 1;              // which share their list of links, one to each of them

private:
    int text(const std::string& text) {
        const int at = int(m_pool.size());
        m_pool += text + '\0';
        return at;
    }
    static M_Matrix4x3 at(float x) { return {{}, {x, 0, 0}}; }

    void picture(const char* name, const G_Color& color, bool lightmap = false) {
        G_Image image(2, 2);
        for (int i = 0; i < 4; ++i) image.getPixels()[i] = color;
        const G_Image::Buffer bytes = image.saveBuffer(G_Image::TGA);
        if (!lightmap) file << int(G_Image::TGA);
        file << int(bytes.size());
        if (!lightmap) file << text(name);
        file.write(bytes.data(), unsigned(bytes.size()));
    }

    void writeMaterials() {
        file << 3;
        picture("wall.tga", {100, 0, 0});
        picture("fire1.tga", {0, 100, 0});
        picture("fire2.tga", {0, 0, 100});
        file << false << 1;
        picture("", {9, 9, 9}, true);
        file << 1;
        picture("grain.tga", {1, 1, 1});
        file << 1;
        picture("sky.tga", {2, 2, 2});
        file << 1;
        picture("gloss.tga", {3, 3, 3});

        X_LevelMaterialInfo wall, fire, glass;
        wall.detailTexture = fire.detailTexture = glass.detailTexture = X_LevelMaterialInfo::None;
        wall.writesDepth = true;
        fire.materialTemplate = X_LevelMaterialInfo::MT_ADDITIVE;
        fire.firstTexture = 1, fire.lastTexture = 2, fire.animationFPS = 25;
        fire.animationDefaultFrame = 1;
        fire.lightmap = X_LevelMaterialInfo::None;
        fire.twoSided = true;
        glass.materialTemplate = X_LevelMaterialInfo::MT_REFLECTION_GLOSS;
        glass.sortPriority = 9;
        file << 3;
        for (const X_LevelMaterialInfo* info : {&wall, &fire, &glass}) info->save(file);
    }

    void writePrimitives() {
        file << 2;
        for (const unsigned short material : {0, 1}) {
            file << material << true << false << static_cast<unsigned short>(1)
                 << static_cast<unsigned short>(3);
            const float corners[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
            const float coordinates[] = {0, 0, 1, 0, 0, 1};
            file.write(corners, sizeof corners);
            file.write(normals, sizeof normals);
            file.write(coordinates, sizeof coordinates);
            file.write(coordinates, sizeof coordinates); // on the lightmap
            const unsigned short triangle[] = {0, 1, 2};
            file.write(triangle, sizeof triangle);
        }
    }

    void writeShapes(unsigned mask, bool convex, bool hasNumber = true) {
        if (m_version < 29 && hasNumber) file << 0.5f;
        file << 1;
        X_HavokGeometry* const box =
            bodysimtest::makeGeometry(bodysimtest::makeBox({-1, -1, -1}, {1, 1, 1}), mask, convex);
        file << box->getVertexCount() << box->getTriangleCount();
        file.write(box->getVertices(), unsigned(box->getVertexCount()) * 12);
        file.write(box->getTriangles(), unsigned(box->getTriangleCount()) * 6);
        file.write(box->getSurfaceMaterialIndices(), unsigned(box->getTriangleCount()));
        file << convex << mask;
        box->writeMopp(file);
        X_HavokGeometry::freeGeometryAndArrays(box);
    }

    void writeRooms() {
        file << 2;
        for (const char* name : {"hall", "yard"}) {
            file << std::string(name) << at(name[0] == 'h' ? 0.0f : 10.0f) << text("Cave");
            file << M_Vector3(-1, -1, -1) << M_Vector3(1, 1, 1) << M_Vector3(0, 0, 0);
            writePrimitives();
            writeShapes(0x8002, false);
            if (m_version < 23) continue;
            if (m_version >= 25) file << 1u;
            file << 2 << 1 << 1 << M_Vector3(0, 0, 0) << M_Vector3(1, 1, 1);
            const X_LevelLightCell cells[] = {{{0, 0, 0}, 0, 0, {128, 255, 128}, 0},
                                              {{255, 255, 255}, 0, 0, {128, 0, 128}, 2}};
            file.write(cells, sizeof cells);
        }
    }

    void writeObjects() {
        file << 1 << at(1) << 0 << 2.0f << 1.0f << 0.0f << 2.0f << 7.0f; // point light
        file << 1 << text("Sun") << at(2) << 1;                          // flare
        file << 1 << text("::hall::medkit") << text("Medkit") << at(3) << -1;
        file << 2;
        for (const unsigned short other : {1, 0}) {
            file << std::string(other ? "out" : "in") << M_Vector3(1, 0, 0) << other << other
                 << static_cast<unsigned short>(3);
            for (const float y : {0.0f, 1.0f, 2.0f}) file << M_Vector3(0, y, 0);
        }
        file << 1 << std::string("ledge") << at(4) << 0;
        const int links = int(m_pool.size());
        const auto addShort = [this](int value) { m_pool += {char(value & 0xFF), char(value >> 8)}; };
        addShort(waypoints);
        for (int i = 0; i < waypoints; ++i) addShort(i);
        file << waypoints;
        for (int i = 0; i < waypoints; ++i) file << std::string("corner") << at(5) << 1 << links;
        file.writeTag(R_MemoryFile::TypeMap);
        file << 2 << std::string("Guards") << 3 << std::string("guards") << 5;
        file << 1 << text("FSM::hall::guard") << text("Soldier") << at(6) << 0 << 3 << std::string("Default");
    }

    void writeFSMs() {
        const int none = text("");
        file << 2;
        for (const int parent : {firstParent, 0}) {
            file << text(parent == firstParent ? "door" : "handle") << at(1) << parent << at(2) << 0
                 << text("Closed");
            file << std::vector<std::string>{"closed", "open"} << none << none << none << none;
            file << 1 << text("wait") << true << 1.5f << none << none;
        }
    }

    void writeTriggers() {
        file << (m_version >= 34 ? 3 : 2);
        const auto start = [&](bool hasGeometry) {
            file << 1 << 2.5f << true << false << false << true << false;
            if (m_version >= 24) file << true;
            file << std::string("Push") << hasGeometry;
        };
        start(false);
        start(true);
        if (m_version >= 34) file << -1;
        writeShapes(0x1000, true, triggersHaveNumber);
        if (m_version < 34) return;
        start(true);
        file << 0; // the shape of the one before
    }

    void writeDynamicMeshes() {
        file << 2;
        for (int i = 0; i < 2; ++i) {
            file << i << true << false << true << false << true << false << true;
            if (m_version >= 32) file << true;
            if (m_version >= 29) file << (i ? 99 : 1);
            if (m_version >= 30) file << 0;
            if (m_version >= 34) file << false;
            file << M_Vector3() << M_Vector3() << M_Vector3(0, 1, 0);
            const bool copies = m_version >= 30 && i == 1;
            if (!copies) writePrimitives();
            if (!copies || m_version < 33) writeShapes(0x200, true);
            file << 1 << text("Open") << 2.0f << at(0);
            M_Matrix4x3 end = at(4);
            end.rotation.makeRotation({0, 1, 0}, 1);
            file << end;
            for (const float distance : {4.0f, 1.0f}) { // travelled, then turned
                file << 116 << 1 << int(T_GraphCurve::Polynom) << 1 << 4;
                // It is there after three quarters of the time, and between the last nodes it swings.
                const float curve[] = {0, 0.5f, 0.75f, 1, 0, distance / 2, distance, distance};
                file.write(curve, sizeof curve);
            }
            file << 0 << 0 << 0;
        }
    }

    void writeMirror() {
        file << 1 << M_Vector3(0, 0, 1) << M_Vector3(0, 0, 5) << 1.0f << M_Vector3() << M_Vector3(1, 1, 1)
             << true << 1 << 0 << M_Vector3() << M_Vector3(1, 0, 0) << M_Vector3(0, 1, 0) << M_Vector2()
             << M_Vector2(1, 0) << M_Vector2(0, 1) << 1;
    }

    const int m_version;
    std::string m_pool;
    R_MemoryFile file; // the body
};
