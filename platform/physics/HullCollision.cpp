#include "platform/physics/HullCollision.h"

#include "platform/physics/Surface.h"

#include <BulletCollision/CollisionDispatch/btActivatingCollisionAlgorithm.h>
#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkPairDetector.h>
#include <BulletCollision/NarrowPhaseCollision/btPolyhedralContactClipping.h>

#include <algorithm>
#include <cmath>

namespace {

// What counts as the direction of a side; what Bullet finds is a little off.
constexpr btScalar SameDirection = btScalar(0.9995);
// By how much the normals of two sides that carry a hull differ.
constexpr btScalar OtherSide = btScalar(0.45);
// Small things sink in as far as this, although they hardly touch.
constexpr btScalar Shallow = btScalar(0.005);

struct Contact {
    btVector3 normal, point; // as Bullet wants them: the point on B, the normal from B to A
    btScalar distance;
    int triangle;
};

struct ClosestPoint final : btDiscreteCollisionDetectorInterface::Result {
    void setShapeIdentifiersA(int, int) override {}
    void setShapeIdentifiersB(int, int) override {}
    void addContactPoint(const btVector3& normal, const btVector3& point, btScalar distance) override {
        contact = {normal, point, distance, -1};
        found = true;
    }
    Contact contact;
    bool found = false;
};

} // namespace

// The contacts of a pair in one step. Collects as many as there are and keeps those that carry best: four
// from each side, as Bullet holds no more in a manifold. What leans on both sides of a gutter or lies on
// stairs needs more than four in all, or else it quivers and sinks in.
class HullCollision : public btActivatingCollisionAlgorithm {
public:
    HullCollision(const btCollisionAlgorithmConstructionInfo& info, const btCollisionObjectWrapper* a,
                  const btCollisionObjectWrapper* b, btConvexPenetrationDepthSolver& penetration)
        : btActivatingCollisionAlgorithm(info, a, b), m_penetration(penetration),
          m_a(*a->getCollisionObject()), m_b(*b->getCollisionObject()) {
        addManifold();
    }
    ~HullCollision() override {
        for (int i = 0; i < m_manifolds.size(); ++i) m_dispatcher->releaseManifold(m_manifolds[i]);
    }

    btScalar calculateTimeOfImpact(btCollisionObject*, btCollisionObject*, const btDispatcherInfo&,
                                   btManifoldResult*) override {
        return 1;
    }
    void getAllContactManifolds(btManifoldArray& manifolds) override {
        for (int i = 0; i < m_manifolds.size(); ++i) manifolds.push_back(m_manifolds[i]);
    }

protected:
    static const btPolyhedralConvexShape& getHull(const btCollisionObjectWrapper* wrapper) {
        return static_cast<const btPolyhedralConvexShape&>(*wrapper->getCollisionShape());
    }

    btScalar begin(btManifoldResult& result) {
        m_contacts.resize(0);
        return m_manifolds[0]->getContactBreakingThreshold() + result.m_closestPointDistanceThreshold;
    }

    // Skins round edges off: what touches with one seems further away, by less than they are thick.
    bool findClosest(const btConvexShape& a, const btTransform& atA, const btConvexShape& b,
                     const btTransform& atB, btScalar reach, Contact& closest) {
        btVoronoiSimplexSolver simplex;
        btGjkPairDetector detector(&a, &b, &simplex, &m_penetration);
        btGjkPairDetector::ClosestPointInput input;
        input.m_transformA = atA;
        input.m_transformB = atB;
        const btScalar skins = a.getMargin() + b.getMargin(), most = 2 * skins + reach;
        input.m_maximumDistanceSquared = most * most;
        ClosestPoint result;
        detector.getClosestPoints(input, result, nullptr);
        closest = result.contact;
        return result.found && closest.distance < reach + skins;
    }

    // Adds the corners of the area where the hull A covers the polygon, which has just been filled in, or
    // else the closest point. Where the two only touch beside the polygon, nothing of it is deep in the hull:
    // what seems so would throw planks and chairs about on stairs for ever.
    void addArea(const Contact& closest, const btConvexPolyhedron& hull, const btTransform& place,
                 btScalar reach, bool isBeside = false) {
        struct Corners final : btDiscreteCollisionDetectorInterface::Result {
            void setShapeIdentifiersA(int, int) override {}
            void setShapeIdentifiersB(int, int) override {}
            void addContactPoint(const btVector3& normal, const btVector3& point,
                                 btScalar distance) override {
                if (distance > least) contacts->push_back({normal, point, distance, triangle});
            }
            btAlignedObjectArray<Contact>* contacts;
            int triangle;
            btScalar least;
        } corners;
        corners.contacts = &m_contacts;
        corners.triangle = closest.triangle;
        // Bullet tells of all that seems deeper as if it lay there, which holds what has sunk in.
        const btScalar depth = isBeside ? std::max(reach, Shallow) : reach,
                       least = std::min(closest.distance, btScalar(0)) - depth;
        corners.least = isBeside ? least : -BT_LARGE_FLOAT;
        const int before = m_contacts.size();
        btPolyhedralContactClipping::clipFaceAgainstHull(closest.normal, hull, place, m_polygon, m_clipped,
                                                         least, reach, corners);
        if (m_contacts.size() == before && closest.distance < reach) m_contacts.push_back(closest);
    }

    // Hands the contacts on, those of a side to the manifold that held it in the last step.
    void finish(btManifoldResult& result, bool isSwapped) {
        int first = 0;
        for (int i = 0; i < m_manifolds.size(); ++i) {
            if (m_manifolds[i]->getNumContacts() == 0) continue;
            const btVector3& normal = m_manifolds[i]->getContactPoint(0).m_normalWorldOnB;
            first = fill(*m_manifolds[i], first, isSwapped ? -normal : normal, result, isSwapped);
        }
        for (int i = 0; first < m_contacts.size(); ++i) {
            if (i == m_manifolds.size()) addManifold();
            if (m_manifolds[i]->getNumContacts() == 0)
                first = fill(*m_manifolds[i], first, m_contacts[first].normal, result, isSwapped);
        }
    }

    // From another space into the world.
    void placeContacts(const btTransform& place) {
        for (int i = 0; i < m_contacts.size(); ++i) {
            m_contacts[i].point = place * m_contacts[i].point;
            m_contacts[i].normal = place.getBasis() * m_contacts[i].normal;
        }
    }

    btVertexArray m_polygon;
    btAlignedObjectArray<Contact> m_contacts;

private:
    void addManifold() { m_manifolds.push_back(m_dispatcher->getNewManifold(&m_a, &m_b)); }

    // Gives a manifold the contacts from one side, of those from `first` on. Returns where the others begin.
    // Those of the last step that are found again keep what Bullet knows about them; the others go.
    int fill(btPersistentManifold& manifold, int first, const btVector3 normal, btManifoldResult& result,
             bool isSwapped) {
        int end = first;
        for (int i = first; i < m_contacts.size(); ++i) {
            const bool isOther = (m_contacts[i].normal - normal).length2() > OtherSide * OtherSide;
            if (!isOther) m_contacts.swap(end++, i); // also one that is no number
        }
        const int chosen = chooseFirst(first, end);
        const btScalar near = manifold.getContactBreakingThreshold();
        for (int i = manifold.getNumContacts() - 1; i >= 0; --i) {
            const btManifoldPoint& old = manifold.getContactPoint(i);
            const btVector3 place = isSwapped ? m_b.getWorldTransform() * old.m_localPointB
                                              : m_a.getWorldTransform() * old.m_localPointA;
            bool isFound = false;
            for (int j = first; j < chosen; ++j) {
                const Contact& contact = m_contacts[j];
                isFound |=
                    (contact.point + contact.normal * contact.distance - place).length2() < near * near;
            }
            if (!isFound) manifold.removeContactPoint(i);
        }
        result.setPersistentManifold(&manifold);
        for (int i = first; i < chosen; ++i) {
            const Contact& contact = m_contacts[i];
            if (isSwapped) {
                result.setShapeIdentifiersA(0, contact.triangle);
                result.addContactPoint(-contact.normal, contact.point + contact.normal * contact.distance,
                                       contact.distance);
            } else {
                result.setShapeIdentifiersB(0, contact.triangle);
                result.addContactPoint(contact.normal, contact.point, contact.distance);
            }
        }
        result.refreshContactPoints();
        return end;
    }

    // The deepest one, and then always the one that is furthest from the lines between those before it, as a
    // plank sinks in where all lie on one side of such a line. What is deep counts as further away, or else
    // points beside a hull would take the places of those that carry it. Returns where the chosen ones end.
    int chooseFirst(int first, int end) {
        if (end - first <= MANIFOLD_CACHE_SIZE) return end;
        const auto worth = [&](const Contact& contact, int place) {
            btScalar nearest = place == first ? 0 : BT_LARGE_FLOAT;
            for (int i = first; i < place; ++i)
                for (int j = first; j == first || j < i; ++j) { // the first one is a line by itself
                    const btVector3 line = m_contacts[i].point - m_contacts[j].point,
                                    way = contact.point - m_contacts[j].point;
                    const btScalar along = way.dot(line) / std::max(line.length2(), SIMD_EPSILON);
                    const btVector3 beside = way - line * std::clamp(along, btScalar(0), btScalar(1));
                    nearest = std::min(nearest, beside.length2());
                }
            return std::sqrt(nearest) - contact.distance * btScalar(3);
        };
        for (int place = first; place < first + MANIFOLD_CACHE_SIZE; ++place) {
            int best = place;
            btScalar most = worth(m_contacts[place], place);
            for (int i = place + 1; i < end; ++i)
                if (const btScalar value = worth(m_contacts[i], place); value > most) {
                    most = value;
                    best = i;
                }
            m_contacts.swap(place, best);
        }
        return first + MANIFOLD_CACHE_SIZE;
    }

    btConvexPenetrationDepthSolver& m_penetration;
    const btCollisionObject &m_a, &m_b;
    btManifoldArray m_manifolds;
    btVertexArray m_clipped;
};

class HullWithHull final : public HullCollision {
public:
    using HullCollision::HullCollision;

    void processCollision(const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b,
                          const btDispatcherInfo&, btManifoldResult* result) override {
        const btTransform &atA = a->getWorldTransform(), &atB = b->getWorldTransform();
        const btScalar reach = begin(*result);
        Contact closest;
        if (findClosest(getHull(a), atA, getHull(b), atB, reach, closest)) {
            const btConvexPolyhedron &hullA = *getHull(a).getConvexPolyhedron(),
                                     &hullB = *getHull(b).getConvexPolyhedron();
            measureAcrossSides(hullA, atA, hullB, atB, closest);
            // The side of B that faces A.
            const btVector3 direction = closest.normal * atB.getBasis();
            const btFace* facing = nullptr;
            btScalar most = -BT_LARGE_FLOAT;
            for (int i = 0; i < hullB.m_faces.size(); ++i) {
                const btScalar* plane = hullB.m_faces[i].m_plane;
                const btScalar along = direction.dot(btVector3(plane[0], plane[1], plane[2]));
                if (along <= most) continue;
                most = along;
                facing = &hullB.m_faces[i];
            }
            m_polygon.resize(0);
            for (int i = 0; i < facing->m_indices.size(); ++i)
                m_polygon.push_back(atB * hullB.m_vertices[facing->m_indices[i]]);
            addArea(closest, hullA, atA, reach);
        }
        finish(*result, false);
    }

private:
    // Takes the normal of the hull's side that lies across a direction. False when none does.
    static bool takeNormal(const btConvexPolyhedron& hull, const btTransform& place, btScalar sign,
                           btVector3& direction) {
        const btVector3 local = direction * place.getBasis() * sign;
        btScalar most = SameDirection;
        bool isFound = false;
        for (int i = 0; i < hull.m_faces.size(); ++i) {
            const btScalar* plane = hull.m_faces[i].m_plane;
            const btVector3 normal(plane[0], plane[1], plane[2]);
            if (normal.dot(local) < most) continue;
            most = normal.dot(local);
            direction = place.getBasis() * normal * sign;
            isFound = true;
        }
        return isFound;
    }

    // What Bullet tells is a little off, and with a thin hull on a large one by as much as that is thick. Of
    // the sides that lie across the contact, the one counts along which the two are furthest apart.
    static void measureAcrossSides(const btConvexPolyhedron& hullA, const btTransform& atA,
                                   const btConvexPolyhedron& hullB, const btTransform& atB,
                                   Contact& closest) {
        btVector3 normals[] = {closest.normal, closest.normal};
        const bool areSides[] = {takeNormal(hullA, atA, -1, normals[0]),
                                 takeNormal(hullB, atB, 1, normals[1])};
        btScalar furthest = -BT_LARGE_FLOAT;
        for (int i = 0; i < 2; ++i) {
            if (!areSides[i]) continue;
            btScalar lowA, highA, lowB, highB;
            btVector3 lowest, highest;
            hullA.project(atA, normals[i], lowA, highA, lowest, highest);
            hullB.project(atB, normals[i], lowB, highB, lowest, highest);
            if (lowA - highB <= furthest) continue;
            closest.distance = furthest = lowA - highB;
            closest.normal = normals[i];
        }
    }
};

class HullWithSurface : public HullCollision {
public:
    using HullCollision::HullCollision;

    void processCollision(const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b,
                          const btDispatcherInfo&, btManifoldResult* result) override {
        collide(a, b, *result, false);
    }

protected:
    void collide(const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b,
                 btManifoldResult& result, bool isSwapped) {
        const btPolyhedralConvexShape& hull = getHull(a);
        const auto& surface = *static_cast<const hkTreeShape*>(b->getCollisionShape()->getUserPointer());
        const btTransform &atA = a->getWorldTransform(), &atB = b->getWorldTransform();
        const btTransform place = atB.inverseTimes(atA); // all happens in the surface's space
        const btScalar reach = begin(result);
        btVector3 min, max;
        hull.getAabb(place, min, max);
        const btVector3 more(reach, reach, reach);
        const hkAabb box{fromBullet(min - more), fromBullet(max + more)};
        surface.queryAabb(box, m_near);
        for (int index : m_near)
            SurfaceTriangle(surface.getMesh(), index).visitNear(box, [&](const SurfaceTriangle& triangle) {
                addContacts(hull, place, surface.getMesh(), index, triangle, reach);
            });
        placeContacts(atB);
        finish(result, isSwapped);
    }

private:
    // Of a triangle, or of a piece of it.
    void addContacts(const btPolyhedralConvexShape& hull, const btTransform& place, const hkMesh& mesh,
                     int index, const SurfaceTriangle& triangle, btScalar reach) {
        btTriangleShape corners(toBullet(triangle.corners[0]), toBullet(triangle.corners[1]),
                                toBullet(triangle.corners[2]));
        corners.setMargin(0);
        btVector3 across = toBullet(triangle.getNormal());
        if (across.isZero()) return; // levels have some without an area
        if (across.dot(place.getOrigin() - corners.m_vertices1[0]) < 0) across = -across;
        const btConvexPolyhedron& sides = *hull.getConvexPolyhedron();
        Contact closest;
        bool isBeside = false;
        if (!findClosest(hull, place, corners, btTransform::getIdentity(), reach, closest)) {
            if (!findBelow(sides, place, triangle, across, reach, closest)) return;
        } else {
            // Across the triangle also where the way out on the far side is as short: it would fall for ever.
            const bool isLevel = std::abs(closest.normal.dot(across)) > SameDirection;
            if (isLevel ||
                surfaceRises(mesh, m_near, fromBullet(closest.point), fromBullet(closest.normal))) {
                isBeside = !isLevel && closest.distance > -hull.getMargin();
                closest.normal = across;
            }
        }
        closest.triangle = index;
        m_polygon.resize(0);
        for (const btVector3& corner : corners.m_vertices1) m_polygon.push_back(corner);
        addArea(closest, sides, place, reach, isBeside);
    }

    // Bullet now and then overlooks what a thin hull lies on, which then quivers for ever. This finds a
    // triangle straight below the hull's middle.
    static bool findBelow(const btConvexPolyhedron& hull, const btTransform& place,
                          const SurfaceTriangle& triangle, const btVector3& across, btScalar reach,
                          Contact& contact) {
        const btVector3 middle = place * hull.m_localCenter, down = -across * place.getBasis();
        const btScalar height = across.dot(middle - toBullet(triangle.corners[0]));
        btScalar way = BT_LARGE_FLOAT; // down to the hull's underside
        for (int i = 0; i < hull.m_faces.size(); ++i) {
            const btScalar* plane = hull.m_faces[i].m_plane;
            const btVector3 normal(plane[0], plane[1], plane[2]);
            const btScalar along = normal.dot(down);
            if (along > SIMD_EPSILON)
                way = std::min(way, -(normal.dot(hull.m_localCenter) + plane[3]) / along);
        }
        contact = {across, middle - across * height, height - way, -1};
        return contact.distance < reach && triangle.contains(fromBullet(contact.point));
    }

    hkArray<int> m_near;
};

class SurfaceWithHull final : public HullWithSurface {
public:
    using HullWithSurface::HullWithSurface;

    void processCollision(const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b,
                          const btDispatcherInfo&, btManifoldResult* result) override {
        collide(b, a, *result, true);
    }
};

HullCollisionConfiguration::HullCollisionConfiguration()
    : btDefaultCollisionConfiguration([] {
          btDefaultCollisionConstructionInfo info;
          info.m_customCollisionAlgorithmMaxElementSize = sizeof(HullWithSurface);
          return info;
      }()) {
    m_hulls.penetration = m_surface.penetration = m_swappedSurface.penetration = &m_penetration;
}

btCollisionAlgorithmCreateFunc* HullCollisionConfiguration::getCollisionAlgorithmCreateFunc(int typeA,
                                                                                            int typeB) {
    const bool isHullA = typeA == CONVEX_HULL_SHAPE_PROXYTYPE, isHullB = typeB == CONVEX_HULL_SHAPE_PROXYTYPE;
    if (isHullA && isHullB) return &m_hulls;
    if (isHullA && typeB == FAST_CONCAVE_MESH_PROXYTYPE) return &m_surface;
    if (isHullB && typeA == FAST_CONCAVE_MESH_PROXYTYPE) return &m_swappedSurface;
    return btDefaultCollisionConfiguration::getCollisionAlgorithmCreateFunc(typeA, typeB);
}

template <class Collision>
btCollisionAlgorithm* HullCollisionConfiguration::Create<Collision>::CreateCollisionAlgorithm(
    btCollisionAlgorithmConstructionInfo& info, const btCollisionObjectWrapper* a,
    const btCollisionObjectWrapper* b) {
    return new (info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(Collision)))
        Collision(info, a, b, *penetration);
}
