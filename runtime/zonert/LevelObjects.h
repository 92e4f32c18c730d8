#pragma once

#include "outside/enginecore/scene/PointLight.h"
#include "runtime/zonert/LevelReading.h"

#include <memory>
#include <string>

// What stands in a level and holds no more than its place and a few names. Rooms are named by their index, -1
// for none.

class X_LevelPointLight : public X_LevelRecord<X_LevelPointLight> {
public:
    static constexpr unsigned SmallestSize = 76; // of a stored record; so below

    P_PointLight* getLight() const { return m_light.get(); }
    int getRoomIndex() const { return m_room; }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    std::unique_ptr<P_PointLight> m_light;
    int m_room = -1;
};

class X_LevelFlare : public X_LevelRecord<X_LevelFlare> {
public:
    static constexpr unsigned SmallestSize = 53;

    const char* getSharedDBName() const { return m_sharedDBName; }
    const M_Matrix4x3& getMatrix() const { return m_matrix; }
    int getRoomIndex() const { return m_room; }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    const char* m_sharedDBName = "";
    M_Matrix4x3 m_matrix;
    int m_room = -1;
};

class X_LevelLevelItem : public X_LevelRecord<X_LevelLevelItem> {
public:
    static constexpr unsigned SmallestSize = 55;

    const char* getName() const { return m_name; }
    const char* getSharedDBName() const { return m_sharedDBName; }
    const M_Matrix4x3& getMatrix() const { return m_matrix; }
    int getRoomIndex() const { return m_room; }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    const char *m_name = "", *m_sharedDBName = "";
    M_Matrix4x3 m_matrix;
    int m_room = -1;
};

// The way from a room into the next one. 65535 stands for an exit or room that the level lacks.
class X_LevelExit : public X_LevelRecord<X_LevelExit> {
public:
    static constexpr unsigned SmallestSize = 25;

    const std::string& getName() const { return m_name; }
    const M_Vector3& getNormal() const { return m_normal; }
    int getDestinationExitIndex() const { return m_destinationExit; }
    int getDestinationRoomIndex() const { return m_destinationRoom; }
    int getConvexHullVertices() const { return int(m_hull.size()); }
    const M_Vector3& getConvexHullVertex(int index) const { return m_hull[index]; }
    const M_Vector3* getConvexHullVertexArray() const { return m_hull.data(); }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    std::string m_name;
    M_Vector3 m_normal;
    unsigned short m_destinationExit = 0xffff, m_destinationRoom = 0xffff;
    std::vector<M_Vector3> m_hull;
};

class X_LevelJumppoint : public X_LevelRecord<X_LevelJumppoint> {
public:
    static constexpr unsigned SmallestSize = 54;

    const std::string& getName() const { return m_name; }
    const M_Matrix4x3& getMatrix() const { return m_matrix; }
    int getRoomIndex() const { return m_room; }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    std::string m_name;
    M_Matrix4x3 m_matrix;
    int m_room = -1;
};

class X_LevelWaypoint : public X_LevelRecord<X_LevelWaypoint> {
public:
    static constexpr unsigned SmallestSize = 56;

    const std::string& getName() const { return m_name; }
    const M_Matrix4x3& getMatrix() const { return m_matrix; }
    int getRoomIndex() const { return m_room; }
    // The indices of the waypoints to which an enemy can walk from here.
    const std::vector<std::uint16_t>& getLinks() const { return m_links; }
    int getAILinkID() const { return m_linkID; } // where the pool has their number and then them

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    std::string m_name;
    M_Matrix4x3 m_matrix;
    int m_room = -1, m_linkID = -1;
    std::vector<std::uint16_t> m_links;
};

class X_LevelEnemy : public X_LevelRecord<X_LevelEnemy> {
public:
    static constexpr unsigned SmallestSize = 60;

    const char* getName() const { return m_name; }
    const char* getSkinName() const { return m_skinName; }
    const M_Matrix4x3& getMatrix() const { return m_matrix; }
    int getRoomIndex() const { return m_room; }
    int getCharacterGroupIndex() const { return m_characterGroup; }
    const std::string& getUseAnimationName() const { return m_useAnimation; }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    const char *m_name = "", *m_skinName = "";
    M_Matrix4x3 m_matrix;
    int m_room = -1, m_characterGroup = -1;
    std::string m_useAnimation;
};
