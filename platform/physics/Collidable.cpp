/*
 * Gives the box by which a collidable is found and changes the layers that it belongs to. The box
 * comes from the proxy if there is one. Inside a world, a change of layers detaches the object,
 * stores them and attaches it again, in that order, so that its neighbours are found afresh.
 */
#include "platform/physics/Collidable.h"

#include "platform/physics/Simulation.h"

hkCollidable::hkCollidable(std::shared_ptr<const hkShape> shape, unsigned filterInfo, bool isPhantom)
    : m_shape(std::move(shape)), m_filterInfo(filterInfo), m_isPhantom(isPhantom) {}
hkCollidable::~hkCollidable() = default;

hkAabb hkCollidable::getAabb() const {
    if (m_proxy) return static_cast<Broadphase::Proxy*>(m_proxy)->getBox();
    const hkTransform transform = getTransform();
    return m_shape ? m_shape->getAabb(transform, 0) : hkAabb{transform.translation, transform.translation};
}

void hkCollidable::setCollisionFilterInfo(unsigned layers) {
    if (layers == m_filterInfo) return;
    if (!m_world) {
        m_filterInfo = layers;
        return;
    }
    // The world finds out anew who is near and collides with it.
    hkWorld::Simulation& simulation = *m_world->m_simulation;
    if (m_isPhantom) {
        auto& phantom = static_cast<hkPhantom&>(*this);
        // Asked for before detaching, because it comes from the proxy; setAabb gives it back
        // afterwards.
        const hkAabb box = getAabb();
        simulation.detach(phantom);
        m_filterInfo = layers;
        simulation.attach(phantom);
        phantom.setAabb(box);
    } else {
        auto& body = static_cast<hkRigidBody&>(*this);
        simulation.detach(body);
        m_filterInfo = layers;
        if (m_world) simulation.attach(body);
        body.activate(); // it may rest on what no longer carries it
    }
}
