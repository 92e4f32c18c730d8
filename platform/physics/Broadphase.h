#pragma once

#include "platform/physics/Bullet.h"
#include "platform/physics/Collidable.h"

#include <BulletCollision/BroadphaseCollision/btDbvt.h>

#include <algorithm>

// The boxes of everything in a world, and the pairs of bodies that are near enough to collide.
//
// Bullet's own broadphase improves its trees by the addresses of their nodes, so that two runs of one program
// would find pairs in different orders and soon part ways. These trees follow from the calls alone.
class Broadphase final : public btBroadphaseInterface {
public:
    struct Proxy : btBroadphaseProxy {
        hkCollidable* collidable;
        btDbvt* tree;
        btDbvtNode* leaf;

        hkAabb getBox() const { return {fromBullet(m_aabbMin), fromBullet(m_aabbMax)}; }
    };

    Broadphase();
    ~Broadphase() override;

    Proxy* addPhantom(hkCollidable& phantom, const hkAabb& box);
    bool hasPhantoms() const { return !m_phantoms.empty(); }

    // Calls visit(Proxy&) for every box that overlaps the given one.
    template <class Visit> void queryAabb(const hkAabb& box, Visit&& visit) const {
        queryBodies(box, visit);
        queryPhantoms(box, visit);
    }
    template <class Visit> void queryBodies(const hkAabb& box, Visit&& visit) const {
        query(m_still, box, visit);
        query(m_moving, box, visit);
    }
    template <class Visit> void queryPhantoms(const hkAabb& box, Visit&& visit) const {
        query(m_phantoms, box, visit);
    }

    // Calls visit(Proxy&) for everything, wherever it is.
    template <class Visit> void forEach(Visit&& visit) const {
        for (const btDbvt* tree : {&m_still, &m_moving, &m_phantoms})
            walk(
                *tree, [](const btDbvtVolume&) { return true; }, visit);
    }

    // Calls visit(Proxy&) for every box that a ray crosses, grown by the margins. It returns up to which
    // fraction of the way further boxes count.
    template <class Visit> void castRay(const btVector3& from, const btVector3& to, bool withPhantoms,
                                        Visit&& visit, const btVector3& low = {0, 0, 0},
                                        const btVector3& high = {0, 0, 0}) const {
        const Ray ray(from + low, from + high, to - from);
        btScalar limit = 1;
        castRay(m_still, ray, limit, visit);
        castRay(m_moving, ray, limit, visit);
        if (withPhantoms) castRay(m_phantoms, ray, limit, visit);
    }

    btBroadphaseProxy* createProxy(const btVector3& min, const btVector3& max, int shapeType, void* object,
                                   int group, int mask, btDispatcher* dispatcher) override;
    void destroyProxy(btBroadphaseProxy* proxy, btDispatcher* dispatcher) override;
    void setAabb(btBroadphaseProxy* proxy, const btVector3& min, const btVector3& max,
                 btDispatcher* dispatcher) override;
    void getAabb(btBroadphaseProxy* proxy, btVector3& min, btVector3& max) const override;
    void rayTest(const btVector3& from, const btVector3& to, btBroadphaseRayCallback& callback,
                 const btVector3& low, const btVector3& high) override;
    void aabbTest(const btVector3& min, const btVector3& max, btBroadphaseAabbCallback& callback) override;
    void calculateOverlappingPairs(btDispatcher* dispatcher) override;
    btHashedOverlappingPairCache* getOverlappingPairCache() override { return &m_pairs; }
    const btHashedOverlappingPairCache* getOverlappingPairCache() const override { return &m_pairs; }
    void getBroadphaseAabb(btVector3& min, btVector3& max) const override;
    void printStats() override {}

private:
    struct Ray {
        Ray(const btVector3& from1, const btVector3& from2, const btVector3& way)
            : first(from1), second(from2) {
            for (int i = 0; i < 3; ++i) inverse[i] = way[i] != 0 ? 1 / way[i] : btScalar(1e30);
        }
        // Where it enters a box, or more than the limit.
        btScalar enter(const btDbvtVolume& box, btScalar limit) const {
            btScalar in = 0, out = limit;
            for (int i = 0; i < 3; ++i) {
                const btScalar a = (box.Mins()[i] - second[i]) * inverse[i],
                               b = (box.Maxs()[i] - first[i]) * inverse[i];
                in = std::max(in, std::min(a, b));
                out = std::min(out, std::max(a, b));
            }
            return in <= out ? in : 2;
        }
        btVector3 first, second, inverse;
    };

    // Trees are shallow, but nothing limits how deep they get.
    class Stack {
    public:
        void push(const btDbvtNode* node) {
            if (m_count < Inline)
                m_nodes[m_count] = node;
            else
                m_more.push_back(node);
            ++m_count;
        }
        const btDbvtNode* pop() {
            if (--m_count < Inline) return m_nodes[m_count];
            const btDbvtNode* node = m_more.back();
            m_more.pop_back();
            return node;
        }
        bool empty() const { return m_count == 0; }

    private:
        static constexpr int Inline = 64;
        const btDbvtNode* m_nodes[Inline];
        std::vector<const btDbvtNode*> m_more;
        int m_count = 0;
    };

    static Proxy& getProxy(const btDbvtNode* leaf) { return *static_cast<Proxy*>(leaf->data); }

    template <class Visit>
    static void visitLeaves(const btDbvt& tree, const btDbvtVolume& volume, Visit&& visit) {
        walk(
            tree, [&](const btDbvtVolume& box) { return Intersect(box, volume); }, visit);
    }
    template <class Test, class Visit> static void walk(const btDbvt& tree, Test&& test, Visit&& visit) {
        if (!tree.m_root) return;
        Stack stack;
        stack.push(tree.m_root);
        while (!stack.empty()) {
            const btDbvtNode* node = stack.pop();
            if (!test(node->volume)) continue;
            if (node->isinternal()) {
                stack.push(node->childs[1]);
                stack.push(node->childs[0]);
            } else {
                visit(getProxy(node));
            }
        }
    }

    template <class Visit> static void query(const btDbvt& tree, const hkAabb& box, Visit& visit) {
        visitLeaves(tree, btDbvtVolume::FromMM(toBullet(box.min), toBullet(box.max)), [&](Proxy& proxy) {
            if (proxy.getBox().overlaps(box)) visit(proxy); // leaves have room to move in
        });
    }

    template <class Visit>
    static void castRay(const btDbvt& tree, const Ray& ray, btScalar& limit, Visit& visit) {
        if (!tree.m_root) return;
        Stack stack;
        stack.push(tree.m_root);
        while (!stack.empty()) {
            const btDbvtNode* node = stack.pop();
            if (node->isinternal()) {
                // The nearer one first: what it holds may make the other one needless.
                const btScalar a = ray.enter(node->childs[0]->volume, limit),
                               b = ray.enter(node->childs[1]->volume, limit);
                const int nearer = b < a;
                if (std::max(a, b) <= limit) stack.push(node->childs[1 - nearer]);
                if (std::min(a, b) <= limit) stack.push(node->childs[nearer]);
            } else {
                Proxy& proxy = getProxy(node);
                if (ray.enter(btDbvtVolume::FromMM(proxy.m_aabbMin, proxy.m_aabbMax), limit) <= limit)
                    limit = std::min(limit, btScalar(visit(proxy)));
            }
        }
    }

    Proxy* add(btDbvt& tree, hkCollidable& collidable, const btVector3& min, const btVector3& max);
    void findPairs(Proxy& proxy);

    btDbvt m_still, m_moving, m_phantoms;
    btHashedOverlappingPairCache m_pairs;
    bool m_hasMoved = false; // since pairs were last looked through
    int m_lastId = 0;
};
