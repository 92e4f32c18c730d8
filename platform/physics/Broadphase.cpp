/*
 * Keeps still bodies, moving bodies and phantoms in three trees, and the near pairs of bodies in a
 * cache. Leaves are larger than the boxes they hold, so small moves change neither trees nor
 * pairs. New pairs are added as soon as a body is created or leaves its leaf, while pairs that
 * came apart stay until calculateOverlappingPairs removes them. Phantoms take no part in pairs and
 * are found by queries alone.
 */
#include "platform/physics/Broadphase.h"

namespace {

// How far a box may move before its tree and its pairs change.
constexpr btScalar Room = btScalar(0.05);

// A box from 0 to 1 gets a leaf from -0.05 to 1.05.
btDbvtVolume roomAround(const btVector3& min, const btVector3& max) {
    const btVector3 room(Room, Room, Room);
    return btDbvtVolume::FromMM(min - room, max + room);
}

} // namespace

Broadphase::Broadphase() = default;
Broadphase::~Broadphase() = default;

Broadphase::Proxy* Broadphase::add(btDbvt& tree, hkCollidable& collidable, const btVector3& min,
                                   const btVector3& max) {
    auto* proxy = new Proxy;
    // Group and mask accept everything, whatever createProxy was given, so Bullet's default filter
    // turns no pair down.
    proxy->m_collisionFilterGroup = proxy->m_collisionFilterMask = btBroadphaseProxy::AllFilter;
    proxy->m_uniqueId = ++m_lastId;
    proxy->m_aabbMin = min;
    proxy->m_aabbMax = max;
    proxy->collidable = &collidable;
    proxy->tree = &tree;
    // The leaf carries the proxy as its data, and the proxy remembers its leaf: queries need the
    // first link, moves and removal the second.
    proxy->leaf = tree.insert(roomAround(min, max), proxy);
    return proxy;
}

Broadphase::Proxy* Broadphase::addPhantom(hkCollidable& phantom, const hkAabb& box) {
    return add(m_phantoms, phantom, toBullet(box.min), toBullet(box.max));
}

btBroadphaseProxy* Broadphase::createProxy(const btVector3& min, const btVector3& max, int, void* object, int,
                                           int, btDispatcher*) {
    auto* body = static_cast<btCollisionObject*>(object);
    // The tree is chosen here once. A body that later turns static or moving has to be destroyed
    // and created anew to change trees. Its user pointer must already lead to its hkCollidable.
    Proxy* proxy = add(body->isStaticObject() ? m_still : m_moving,
                       *static_cast<hkCollidable*>(body->getUserPointer()), min, max);
    proxy->m_clientObject = object;
    findPairs(*proxy);
    return proxy;
}

void Broadphase::destroyProxy(btBroadphaseProxy* proxy, btDispatcher* dispatcher) {
    auto* gone = static_cast<Proxy*>(proxy);
    // Pairs hold pointers to the proxy, so they go before it is freed. Phantoms have none to look
    // for.
    if (gone->tree != &m_phantoms) m_pairs.removeOverlappingPairsContainingProxy(gone, dispatcher);
    gone->tree->remove(gone->leaf);
    delete gone;
}

void Broadphase::setAabb(btBroadphaseProxy* proxy, const btVector3& min, const btVector3& max,
                         btDispatcher*) {
    auto& moved = static_cast<Proxy&>(*proxy);
    // The exact box is stored even when the leaf stays as it is, because queries and getAabb
    // answer from it.
    moved.m_aabbMin = min;
    moved.m_aabbMax = max;
    // A box made at 0 to 1 may shift by 0.03 and return here; shifted by 0.06 it reaches 1.06,
    // past the leaf's 1.05.
    if (moved.leaf->volume.Contain(btDbvtVolume::FromMM(min, max))) return;
    btDbvtVolume volume = roomAround(min, max);
    // The update moves the same leaf node within the tree, so the proxy's pointer to it stays
    // valid.
    moved.tree->update(moved.leaf, volume);
    if (moved.tree != &m_phantoms) findPairs(moved);
}

void Broadphase::findPairs(Proxy& proxy) {
    m_hasMoved = true;
    const auto pair = [&](Proxy& other) {
        // Which does nothing when the pair is known, or the two never collide.
        if (&other != &proxy) m_pairs.addOverlappingPair(&proxy, &other);
    };
    visitLeaves(m_moving, proxy.leaf->volume, pair);
    // Two still bodies never need a pair, so a still one is compared with the moving ones only.
    if (proxy.tree != &m_still) visitLeaves(m_still, proxy.leaf->volume, pair);
}

void Broadphase::calculateOverlappingPairs(btDispatcher* dispatcher) {
    // While no leaf has changed, no pair can have come apart.
    if (!m_hasMoved) return;
    m_hasMoved = false;
    const btBroadphasePairArray& pairs = m_pairs.getOverlappingPairArray();
    for (int i = pairs.size() - 1; i >= 0; --i) { // the last pair takes the place of one that goes
        auto *a = static_cast<Proxy*>(pairs[i].m_pProxy0), *b = static_cast<Proxy*>(pairs[i].m_pProxy1);
        // Leaves are compared, as in findPairs. Testing the exact boxes would drop a pair that
        // nothing restores until one of the two leaves its leaf.
        if (!Intersect(a->leaf->volume, b->leaf->volume)) m_pairs.removeOverlappingPair(a, b, dispatcher);
    }
}

void Broadphase::getAabb(btBroadphaseProxy* proxy, btVector3& min, btVector3& max) const {
    min = proxy->m_aabbMin;
    max = proxy->m_aabbMax;
}

void Broadphase::rayTest(const btVector3& from, const btVector3& to, btBroadphaseRayCallback& callback,
                         const btVector3& low, const btVector3& high) {
    castRay(
        from, to, false,
        [&](Proxy& proxy) {
            callback.process(&proxy);
            // 1 stands for the whole way, so a hit never shortens the ray and the callback gets
            // each body it crosses.
            return 1;
        },
        low, high);
}

void Broadphase::aabbTest(const btVector3& min, const btVector3& max, btBroadphaseAabbCallback& callback) {
    queryBodies({fromBullet(min), fromBullet(max)}, [&](Proxy& proxy) { callback.process(&proxy); });
}

void Broadphase::getBroadphaseAabb(btVector3& min, btVector3& max) const {
    // Reports a world without bounds, whatever it holds.
    min.setValue(-BT_LARGE_FLOAT, -BT_LARGE_FLOAT, -BT_LARGE_FLOAT);
    max = -min;
}
