#pragma once

#include "bedrock/String.h"
#include "outside/maths/Vector3.h"

#include <map>
#include <memory>

class R_MemoryFile;
class X_LevelDynamicMesh;
class X_LevelEnemy;
class X_LevelExit;
class X_LevelFSM;
class X_LevelFlare;
class X_LevelJumppoint;
class X_LevelLevelItem;
class X_LevelMirror;
class X_LevelPointLight;
class X_LevelRoom;
class X_LevelTrigger;
class X_LevelWaypoint;
class X_SharedDB;

// A level as the game plays it, read from the file that the exporter writes. It holds all objects; the game
// puts them into its scene and the simulated world. Indices lie below the count; they are the order in the
// file, by which objects refer to each other. That has the rooms, and what hangs in each, from the last to
// the first that was made.
class X_Level {
public:
    using GroupMap = std::map<R_StringI, int>;

    X_Level();
    X_Level(R_MemoryFile& file, const X_SharedDB* database);
    virtual ~X_Level();
    X_Level(const X_Level&) = delete;
    X_Level& operator=(const X_Level&) = delete;

    // Makes the simulated world of the level's size in the end, which drops the one before it, and all bodies
    // of another level with it. Throws an R_Exception* and leaves this level empty and others as they were.
    void construct(R_MemoryFile& file, const X_SharedDB* database);
    void destruct();
    bool isConstructed() const { return m_content != nullptr; }

    int getRoomCount() const;
    int getExitCount() const;
    int getEnemyCount() const;
    int getJumppointCount() const;
    int getWaypointCount() const;
    int getPointLightCount() const;
    int getLevelItemCount() const;
    int getFSMCount() const;
    int getTriggerCount() const;
    int getDynamicMeshCount() const;
    int getFlareCount() const;
    int getMirrorCount() const;
    const X_LevelRoom* getRoom(int index) const;
    const X_LevelExit* getExit(int index) const;
    const X_LevelEnemy* getEnemy(int index) const;
    const X_LevelJumppoint* getJumppoint(int index) const;
    const X_LevelWaypoint* getWaypoint(int index) const;
    const X_LevelPointLight* getPointLight(int index) const;
    const X_LevelLevelItem* getLevelItem(int index) const;
    const X_LevelFSM* getFSM(int index) const;
    const X_LevelTrigger* getTrigger(int index) const;
    const X_LevelDynamicMesh* getDynamicMesh(int index) const;
    const X_LevelFlare* getFlare(int index) const;
    const X_LevelMirror* getMirror(int index) const;

    const X_LevelWaypoint* getWaypointArray() const { return getWaypoint(0); }
    float getPhysicalWorldSize() const;
    const GroupMap& getCharacterGroupToIndexMap() const;

private:
    struct Content;
    const Content& content() const; // an empty one while nothing is read

    std::unique_ptr<const Content> m_content;
};
