#include "platform/physics/Simulation.h"

#include "platform/physics/Form.h"
#include "platform/physics/Surface.h"
#include "platform/physics/System.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>

namespace {

// Adds the time that it lives.
class Stopwatch {
public:
    explicit Stopwatch(double& seconds) : m_seconds(seconds) {}
    ~Stopwatch() {
        m_seconds += std::chrono::duration<double>(std::chrono::steady_clock::now() - m_start).count();
    }

private:
    double& m_seconds;
    std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
};

// What is thinner than twice this sinks deeper than its middle also by itself.
constexpr float Thin = 0.02f;

// Bullet keeps the contacts of earlier steps. Those of a round body turn away with it and push it on from
// behind: a limb that lies on a floor or a crate would roll ever faster. They belong where it touches now.
void turnBack(btManifoldPoint& contact, const btPersistentManifold& manifold, bool isForeseen) {
    for (const bool isA : {true, false}) {
        const btCollisionObject& body = *(isA ? manifold.getBody0() : manifold.getBody1());
        const btCollisionShape& shape = *body.getCollisionShape();
        const bool isCapsule = shape.getShapeType() == CAPSULE_SHAPE_PROXYTYPE;
        if (!isCapsule && shape.getShapeType() != SPHERE_SHAPE_PROXYTYPE) continue;
        const btScalar half = isCapsule ? static_cast<const btCapsuleShape&>(shape).getHalfHeight() : 0,
                       along = (isA ? contact.m_localPointA : contact.m_localPointB).y();
        const btVector3 middle = body.getWorldTransform() * btVector3(0, std::clamp(along, -half, half), 0);
        btVector3 &onBody = isA ? contact.m_positionWorldOnA : contact.m_positionWorldOnB,
                  &onOther = isA ? contact.m_positionWorldOnB : contact.m_positionWorldOnA;
        btVector3 away = isA ? contact.m_normalWorldOnB : -contact.m_normalWorldOnB; // from the other body
        if (away.dot(onBody - middle) > 0) { // Bullet errs at the edges of long triangles
            away = -away;
            contact.m_normalWorldOnB = -contact.m_normalWorldOnB;
        }
        onBody = middle - away * shape.getMargin();                        // which is its radius
        if (!isForeseen) contact.m_distance1 = away.dot(onBody - onOther); // else how far it may go
        onOther = onBody - away * contact.m_distance1;
    }
}

template <class T> bool contains(const std::vector<T*>& list, const hkCollidable* item) {
    return std::find(list.begin(), list.end(), item) != list.end();
}

} // namespace

hkWorld::Simulation::Simulation(hkWorld& world)
    : btDiscreteDynamicsWorld(&dispatcher, &boxes, &solver, &configuration), m_world(world) {
    boxes.getOverlappingPairCache()->setOverlapFilterCallback(this);
    setGravity(toBullet(world.getGravity()));
    // With Bullet's own values tall piles creep until they fall, those of small things first.
    getSolverInfo().m_numIterations = 60;
    getSolverInfo().m_warmstartingFactor = 0.95f;
    // Bodies that stand by themselves need few rounds. They end when no speed changes by 0.0001 any more.
    getSolverInfo().m_leastSquaresResidualThreshold = 1e-8f;
    // What finds the islands of touching bodies goes by the order of pairs unless it is told to sort.
    getDispatchInfo().m_deterministicOverlappingPairs = true;
    // Small things are fast, too: Bullet would not look ahead for what comes less than this closer in a step.
    getDispatchInfo().m_allowedCcdPenetration = 0.004f;
}

hkWorld::Simulation::~Simulation() = default;

void hkWorld::Simulation::step(float seconds) {
    const Stopwatch total(times.total);
    ++times.steps;
    for (hkRagdollConstraint* joint : joints) joint->prepare(seconds);
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i)
        getBody(m_nonStaticRigidBodies[i]).applyForces(seconds);
    stepSimulation(seconds, 0);
    m_lookAheadTime = 0;
    moveKeyframedBodies(seconds);
    for (hkRigidBody* body : m_passing) body->lookAhead();
    followBodies();
    m_passing.clear();
    if (overflowListener) reportOverflows();
}

bool hkWorld::Simulation::needBroadphaseCollision(btBroadphaseProxy* a, btBroadphaseProxy* b) const {
    const hkRigidBody &bodyA = getBody(static_cast<btCollisionObject*>(a->m_clientObject)),
                      &bodyB = getBody(static_cast<btCollisionObject*>(b->m_clientObject));
    return (bodyA.getMotion() == hkMotion::Dynamic || bodyB.getMotion() == hkMotion::Dynamic) &&
           m_world.isCollisionEnabled(bodyA, bodyB) && !(m_lookAheadTime > 0 && goAlong(bodyA, bodyB));
}

void hkWorld::Simulation::attach(hkRigidBody& body) {
    addRigidBody(body.m_body.get());
    body.m_proxy = body.m_body->getBroadphaseHandle();
    updateOverlaps(body);
}

void hkWorld::Simulation::detach(hkRigidBody& body) {
    wakeNeighbours(body);
    if (!body.m_proxy) return; // one of them has taken it out
    removeRigidBody(body.m_body.get());
    body.m_proxy = nullptr;
}

void hkWorld::Simulation::attach(hkPhantom& phantom) {
    phantom.m_proxy = boxes.addPhantom(
        phantom, phantom.getShape()
                     ? phantom.getShape()->getAabb(phantom.getTransform(), m_world.getCollisionTolerance())
                     : hkAabb{phantom.getTransform().translation, phantom.getTransform().translation});
    updateOverlaps(phantom);
}

void hkWorld::Simulation::detach(hkPhantom& phantom) {
    boxes.destroyProxy(phantom.m_proxy, getDispatcher());
    phantom.m_proxy = nullptr;
}

void hkWorld::Simulation::moved(hkRigidBody& body) {
    updateSingleAabb(body.m_body.get());
    updateOverlaps(body);
}

void hkWorld::Simulation::wakeNeighbours(const hkRigidBody& body) {
    if (restorings > 0) return;
    std::vector<hkRigidBody*> neighbours; // whose listeners may move things
    boxes.queryBodies(body.getAabb(), [&](Broadphase::Proxy& proxy) {
        auto& neighbour = static_cast<hkRigidBody&>(*proxy.collidable);
        if (&neighbour != &body && neighbour.getMotion() == hkMotion::Dynamic)
            neighbours.push_back(&neighbour);
    });
    for (hkRigidBody* neighbour : neighbours) neighbour->activate();
}

void hkWorld::Simulation::updateOverlaps(hkCollidable& collidable) {
    if (!collidable.getShape() || (!collidable.isPhantom() && !boxes.hasPhantoms())) return;
    const auto boxOf = [](const hkCollidable& any) {
        return static_cast<Broadphase::Proxy*>(any.m_proxy)->getBox();
    };
    const auto isNear = [&](const hkCollidable& other) {
        return other.m_proxy && collidable.m_proxy && boxOf(other).overlaps(boxOf(collidable)) &&
               m_world.isCollisionEnabled(collidable, other);
    };
    const auto isKnown = [&](const hkCollidable& other) {
        return collidable.isPhantom() ? contains(other.m_overlappedBy, &collidable)
                                      : contains(collidable.m_overlappedBy, &other);
    };
    std::vector<hkCollidable*> gone, come;
    const auto collect = [&](const auto& partners) {
        for (hkCollidable* other : partners)
            if (!isNear(*other)) gone.push_back(other);
    };
    const auto consider = [&](Broadphase::Proxy& proxy) {
        hkCollidable* other = proxy.collidable;
        if (!isKnown(*other) && other != &collidable && other->getShape() &&
            m_world.isCollisionEnabled(collidable, *other))
            come.push_back(other);
    };
    if (collidable.isPhantom()) {
        collect(static_cast<hkPhantom&>(collidable).m_overlaps);
        boxes.queryAabb(boxOf(collidable), consider);
    } else {
        collect(collidable.m_overlappedBy);
        boxes.queryPhantoms(boxOf(collidable), consider);
    }
    // A listener may move things or take them out, also this one, and then the rest is no longer so.
    for (hkCollidable* other : gone)
        if (isKnown(*other) && !isNear(*other)) hkPhantom::part(collidable, *other);
    for (hkCollidable* other : come)
        if (!isKnown(*other) && isNear(*other)) hkPhantom::meet(collidable, *other);
}

// Of what was taken out. A listener may put it back, and then they are right again.
void hkWorld::Simulation::clearOverlaps(hkCollidable& collidable) {
    const auto clear = [&](const auto& partners) {
        while (!collidable.m_proxy && !partners.empty()) hkPhantom::part(collidable, *partners.back());
    };
    clear(collidable.m_overlappedBy);
    if (collidable.isPhantom()) clear(static_cast<hkPhantom&>(collidable).m_overlaps);
}

bool hkWorld::Simulation::isDriven(const hkRigidBody& body) {
    return body.getMotion() == hkMotion::Keyframed &&
           !(body.m_linearVelocity == hkVector4() && body.m_angularVelocity == hkVector4());
}

// When all others have moved, too: what lies on them has touched them before, and so wakes and goes along.
void hkWorld::Simulation::moveKeyframedBodies(float seconds) {
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i) {
        btRigidBody& moving = *m_nonStaticRigidBodies[i];
        hkRigidBody& body = getBody(&moving);
        if (!isDriven(body)) continue;
        btTransform ahead;
        btTransformUtil::integrateTransform(moving.getWorldTransform(), toBullet(body.m_linearVelocity),
                                            toBullet(body.m_angularVelocity), seconds, ahead);
        moving.setWorldTransform(ahead);
        moving.activate(true);
        updateSingleAabb(&moving);
    }
}

// The boxes are kept where the bodies are, also between steps, so collision detection need not update them.
void hkWorld::Simulation::performDiscreteCollisionDetection() {
    const Stopwatch collide(times.collide);
    boxes.calculateOverlappingPairs(&dispatcher);
    dispatcher.dispatchAllCollisionPairs(boxes.getOverlappingPairCache(), getDispatchInfo(), &dispatcher);
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i)
        judgeContacts(*dispatcher.getManifoldByIndexInternal(i));
}

void hkWorld::Simulation::solveConstraints(btContactSolverInfo& info) {
    const Stopwatch solve(times.solve);
    limitPressure(info.m_timeStep);
    btDiscreteDynamicsWorld::solveConstraints(info);
    m_lookAheadTime = info.m_timeStep;
}

// Bullet looks ahead for fast bodies as if all others stood still. On a fast lift each crate of a pile would
// stop at the next one, until the lift has passed through it. It asks which others count, and these do not.
bool hkWorld::Simulation::goAlong(const hkRigidBody& a, const hkRigidBody& b) const {
    if (a.getMotion() == hkMotion::Fixed || b.getMotion() == hkMotion::Fixed) return false;
    const hkRigidBody& smaller = a.m_form->innerRadius < b.m_form->innerRadius ? a : b;
    const hkVector4 place = smaller.getCenterOfMass();
    const float speed = (a.getPointVelocity(place) - b.getPointVelocity(place)).length3();
    return speed * m_lookAheadTime <= smaller.m_form->innerRadius / 4;
}

// Nothing stops a door. It would press whatever is between it and a wall ever harder, also through others,
// until that shoots off. No contact there has to do more than carry and stop all that hangs together.
void hkWorld::Simulation::limitPressure(float seconds) {
    struct Island {
        btScalar weight = 0, mass = 0, speed = 0;
    };
    std::map<int, Island> pressed;
    const auto forEachContact = [&](auto&& act) {
        for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
            btPersistentManifold& manifold = *dispatcher.getManifoldByIndexInternal(i);
            const btCollisionObject &a = *manifold.getBody0(), &b = *manifold.getBody1();
            // What is no part of an island has -1.
            if (manifold.getNumContacts() > 0 && (a.isActive() || b.isActive()))
                act(manifold, std::max(a.getIslandTag(), b.getIslandTag()), getBody(&a), getBody(&b));
        }
    };
    forEachContact([&](const auto&, int island, const hkRigidBody& a, const hkRigidBody& b) {
        if (a.getMotion() == hkMotion::Keyframed || b.getMotion() == hkMotion::Keyframed) pressed[island];
    });
    solver.limits.clear();
    if (pressed.empty()) return;
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i) {
        const btRigidBody& body = *m_nonStaticRigidBodies[i];
        const auto found = pressed.find(body.getIslandTag());
        if (found == pressed.end()) continue;
        found->second.weight += body.getTotalForce().length() * seconds; // and of who stands on it
        found->second.mass += getBody(&body).getMass();
    }
    forEachContact([&](auto& manifold, int island, const hkRigidBody& a, const hkRigidBody& b) {
        const auto found = pressed.find(island);
        if (found == pressed.end()) return;
        for (int i = 0; i < manifold.getNumContacts(); ++i) {
            btManifoldPoint& point = manifold.getContactPoint(i);
            const hkVector4 place = fromBullet(point.getPositionWorldOnB());
            const btScalar speed = (b.getPointVelocity(place) - a.getPointVelocity(place))
                                       .dot3(fromBullet(point.m_normalWorldOnB));
            found->second.speed = std::max(found->second.speed, speed * (1 + point.m_combinedRestitution));
            // The solver begins with what it found in the last step.
            point.m_appliedImpulse = std::min(point.m_appliedImpulse, found->second.weight);
        }
    });
    for (const auto& [island, all] : pressed) solver.limits[island] = 2 * all.weight + all.mass * all.speed;
}

void hkWorld::Simulation::judgeContacts(btPersistentManifold& manifold) {
    if (manifold.getNumContacts() == 0) return;
    hkRigidBody &a = getBody(manifold.getBody0()), &b = getBody(manifold.getBody1());
    if (!a.isActive() && !b.isActive()) return;
    for (int i = 0; i < manifold.getNumContacts(); ++i)
        for (hkRigidBody* body : {&a, &b})
            body->m_depth = std::max(body->m_depth, -manifold.getContactPoint(i).getDistance());
    // Fast bodies have contacts that are only foreseen. These slow them down until a step finds the real
    // ones.
    const bool isForeseen = m_predictiveManifolds.findLinearSearch(&manifold) < m_predictiveManifolds.size();
    // Two bodies of one material rub and bounce as that material tells.
    const btScalar friction = std::sqrt(a.getFriction() * b.getFriction());
    const btScalar restitution = std::sqrt(a.getRestitution() * b.getRestitution());
    // From behind: the last point takes the place of one that goes.
    for (int i = manifold.getNumContacts() - 1; i >= 0; --i) {
        btManifoldPoint& point = manifold.getContactPoint(i);
        point.m_combinedFriction = friction;
        if (!isForeseen) point.m_combinedRestitution = restitution;
        straightenContact(point, manifold, a, b);
        turnBack(point, manifold, isForeseen);

        const bool isNew = !point.m_userPersistentData;
        point.m_userPersistentData = this;
        if (!isNew || !(isRejected(a, a, b, point) || isRejected(b, a, b, point))) continue;
        manifold.removeContactPoint(i);
        letPass(a, b, isForeseen);
    }
}

// Bullet also stops fast bodies where they would first touch something, without asking anybody. In this step
// it does not look ahead for these two.
void hkWorld::Simulation::letPass(hkRigidBody& a, hkRigidBody& b, bool isForeseen) {
    for (hkRigidBody* body : {&a, &b}) {
        if (isForeseen) body->m_body->setCcdMotionThreshold(0);
        m_passing.push_back(body);
    }
}

bool hkWorld::Simulation::isRejected(hkRigidBody& entity, hkRigidBody& a, hkRigidBody& b,
                                     const btManifoldPoint& point) const {
    if (!entity.m_collisionListener) return false;
    hkContactPointAddedEvent event{entity, a, b, {fromBullet(point.getPositionWorldOnB()), {}}, 0};
    hkVector4& normal = event.contact.separatingNormal;
    normal = fromBullet(point.m_normalWorldOnB);
    event.projectedVelocity =
        (a.getPointVelocity(event.contact.position) - b.getPointVelocity(event.contact.position))
            .dot3(normal);
    normal.w = point.getDistance();
    entity.m_collisionListener->contactPointAdded(event);
    return event.reject;
}

// What a lift or a heavy crate presses onto a floor would come out below. Where the heart of a body has gone
// through a surface, the body goes back.
void hkWorld::Simulation::keepInFront(hkRigidBody& body) {
    const hkVector4& heart = body.m_form->heart;
    const hkVector4 from = (body.m_transform * body.m_form->centre).transform(heart),
                    to = fromBullet(body.m_body->getWorldTransform()).transform(heart);
    // The heart lies at least this deep in the body, and only what has entered that can be nearer.
    const float radius = body.m_form->innerRadius, room = radius < Thin ? 0 : radius / 2 - body.m_depth;
    const float way = (to - from).length3();
    if (way < std::max(room, 1e-6f)) return;
    const hkVector4 ahead = to + (to - from) * (1e-4f / way); // it must not get onto the surface either
    bool crosses = false;
    boxes.castRay(toBullet(from), toBullet(ahead), false, [&](Broadphase::Proxy& proxy) {
        const hkCollidable& other = *proxy.collidable;
        hkShape::hkRayResults hit;
        if (crosses || !other.getShape() || other.getShape()->getType() != hkShape::Type::Tree ||
            !m_world.isCollisionEnabled(body, other))
            return 1.0f;
        const hkTransform place = other.getTransform();
        crosses = other.getShape()->castRay(place.transformBack(from), place.transformBack(ahead), hit);
        return 1.0f;
    });
    if (!crosses) return;
    btTransform back = body.m_body->getWorldTransform(); // it may turn
    back.setOrigin(back.getOrigin() + toBullet(from - to));
    body.m_body->setWorldTransform(back);
    body.m_body->setInterpolationWorldTransform(back);
    body.m_body->setLinearVelocity({0, 0, 0});
}

void hkWorld::Simulation::followBodies() {
    const hkAabb& border = m_world.m_info.broadphaseBox;
    std::vector<hkRigidBody*> all, changed; // listeners may take bodies out, as somebody who picks up an item
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i)
        all.push_back(&getBody(m_nonStaticRigidBodies[i]));
    for (hkRigidBody* each : all) {
        hkRigidBody& body = *each;
        if (body.m_proxy && body.isActive()) {
            if (body.getMotion() == hkMotion::Dynamic && !contains(m_passing, &body)) keepInFront(body);
            body.m_depth = 0;
            body.followBullet();
            updateSingleAabb(body.m_body.get());
            updateOverlaps(body);
            if (body.m_proxy && body.getMotion() == hkMotion::Dynamic && !body.getAabb().overlaps(border)) {
                // Nothing would ever stop it.
                body.deactivate();
                if (hkErrorHandler* handler = hkSystem::getErrorHandler())
                    handler->warning("Body stopped", "It has left the world's box", "Simulation.cpp",
                                     __LINE__);
            }
        }
        if (body.isActive() != body.m_wasActive) changed.push_back(&body);
    }
    for (hkRigidBody* body : changed) body->tellActivation();
}

void hkWorld::Simulation::reportOverflows() {
    struct Count {
        hkRigidBody *a, *b;
        int points;
    };
    // Bullet holds few points for two single shapes; only bodies of many parts can have more.
    std::vector<Count> counts;
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold& manifold = *dispatcher.getManifoldByIndexInternal(i);
        const btCollisionObject *a = manifold.getBody0(), *b = manifold.getBody1();
        if (!a->getCollisionShape()->isCompound() && !b->getCollisionShape()->isCompound()) continue;
        if (a->getBroadphaseHandle()->m_uniqueId > b->getBroadphaseHandle()->m_uniqueId) std::swap(a, b);
        counts.push_back({&getBody(a), &getBody(b), manifold.getNumContacts()});
    }
    const auto idOf = [](const hkRigidBody* body) { return body->m_proxy->m_uniqueId; };
    std::sort(counts.begin(), counts.end(), [&](const Count& x, const Count& y) {
        return idOf(x.a) != idOf(y.a) ? idOf(x.a) < idOf(y.a) : idOf(x.b) < idOf(y.b);
    });
    for (std::size_t i = 0; i < counts.size();) {
        Count pair = counts[i];
        while (++i < counts.size() && counts[i].a == pair.a && counts[i].b == pair.b)
            pair.points += counts[i].points;
        if (pair.points > maximumPointCount) overflowListener->contactOverflow(*pair.a, *pair.b, pair.points);
    }
}
