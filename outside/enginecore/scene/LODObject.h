#pragma once

#include "outside/enginecore/scene/BaseObject.h"

#include <functional>
#include <vector>

// Shows one of several objects, by its distance from the camera. Each serves up to its range; beyond the last
// range nothing is shown.
class P_LODObject : public P_BaseObject {
public:
    explicit P_LODObject(int levels) : m_levels(levels) {}
    P_LODObject(const P_LODObject&) = delete;
    ~P_LODObject() override { removeAll(); }

    ObjectType getType() const override { return TYPE_LOD; }
    const char* getObjectType() const override { return "P_LODObject"; }

    int getLevelCount() const { return int(m_levels.size()); }
    // Ranges grow with the level. The object is added to this one.
    void setLODObject(int level, P_BaseObject* object, float range);
    void removeLODObject(int level);
    P_BaseObject* getLODObject(int level) const { return m_levels[level].object; }
    float getRange(int level) const { return m_levels[level].range; }
    // Takes the distance of another object: a figure's hips may be far from where it began. It is looked for
    // each time, and without one this object's own distance counts.
    void measureAt(std::function<const P_BaseObject*()> find) { m_findMeasured = std::move(find); }

    // Chooses the level for the scene's camera and answers it; -1 for none. The scene does this each frame.
    int calculateLOD();
    P_BaseObject* getUsedLODObject() const { return m_used < 0 ? nullptr : m_levels[m_used].object; }

protected:
    bool executeAlways() override;
    void objectRemoved(P_BaseObject* object) override;

private:
    struct Level {
        P_BaseObject* object = nullptr;
        float range = 0;
    };

    std::vector<Level> m_levels;
    std::function<const P_BaseObject*()> m_findMeasured;
    int m_used = -1;
};
