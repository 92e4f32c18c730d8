/*
 * Declares the functor that a walk over entities can call for each of them; other kinds of entity
 * pass through it unchanged.
 */
#pragma once

#include <set>

class KV_ApplyTextureUndo;
class KV_LevelEntity;
class KV_Material;

// Gives the surfaces of an entity that have one of several materials another one.
class ReplaceMaterialsFunctor {
public:
    ReplaceMaterialsFunctor(const std::set<KV_Material*>& materials, KV_Material* replacement,
                            KV_ApplyTextureUndo& undo, bool includeClosedPrefabs)
        : m_materials(materials), m_replacement(replacement), m_undo(undo),
          m_includeClosedPrefabs(includeClosedPrefabs) {}
    void operator()(KV_LevelEntity* entity) const;

private:
    template <class Surfaces> void replace(KV_LevelEntity* entity, Surfaces& surfaces) const;

    // Held by reference like m_undo, so the caller's set and record must outlive the functor.
    const std::set<KV_Material*>& m_materials;
    KV_Material* m_replacement;
    KV_ApplyTextureUndo& m_undo;
    bool m_includeClosedPrefabs;
};
