#include "platform/physics/Form.h"

#include "platform/physics/Surface.h"

#include <algorithm>
#include <limits>

namespace {

// Bullet wants hulls with a skin, within which it finds out well how far apart two things are.
constexpr float Skin = 0.01f;

// How wide a hull is where it is narrowest between two of its sides.
float getWidth(const hkArray<hkVector4>& vertices, const hkArray<hkVector4>& planes) {
    float width = std::numeric_limits<float>::max();
    for (const hkVector4& plane : planes) {
        float depth = 0;
        for (const hkVector4& vertex : vertices) depth = std::max(depth, -plane.dot3(vertex) - plane.w);
        width = std::min(width, depth);
    }
    return width;
}

// Where a corner lies once all sides that meet there have moved inwards. More than three sides seldom meet in
// a point again; then it is the one that comes closest.
btVector3 moveInwards(const hkVector4& vertex, const hkArray<hkVector4>& planes, float distance) {
    btMatrix3x3 products(0, 0, 0, 0, 0, 0, 0, 0, 0);
    btVector3 sum(0, 0, 0);
    for (const hkVector4& plane : planes)
        if (plane.dot3(vertex) + plane.w > -1e-4f) {
            const btVector3 normal = toBullet(plane);
            for (int i = 0; i < 3; ++i) products[i] += normal[i] * normal;
            sum += normal;
        }
    for (int i = 0; i < 3; ++i) products[i][i] += 1e-4f; // sides that hardly differ leave directions open
    return toBullet(vertex) - products.inverse() * sum * distance;
}

// The hull's sides stay where they are: it shrinks by the skin that Bullet then puts around it.
std::unique_ptr<btCollisionShape> makeHull(const hkConvexVerticesShape& shape, const hkTransform& place,
                                           float& innerRadius) {
    const float width = getWidth(shape.getVertices(), shape.getPlanes()), skin = std::min(Skin, width * 0.1f);
    innerRadius = std::min(innerRadius, width / 2);
    auto hull = std::make_unique<btConvexHullShape>();
    for (const hkVector4& vertex : shape.getVertices())
        hull->addPoint(toBullet(place.transform(vertex)), false);
    hull->initializePolyhedralFeatures(); // the sides as they are, for HullCollision
    for (int i = 0; i < hull->getNumPoints(); ++i)
        hull->getUnscaledPoints()[i] =
            toBullet(place) * moveInwards(shape.getVertices()[i], shape.getPlanes(), skin);
    hull->setMargin(skin);
    hull->recalcLocalAabb();
    return hull;
}

// Bullet finds the triangles of a surface as all others do.
class Surface final : public btConcaveShape {
public:
    explicit Surface(const hkTreeShape& shape) : m_shape(shape) {
        m_shapeType = FAST_CONCAVE_MESH_PROXYTYPE;        // which stands for no class of Bullet's own
        setUserPointer(const_cast<hkTreeShape*>(&shape)); // for HullCollision, which only reads it
    }
    void processAllTriangles(btTriangleCallback* callback, const btVector3& min,
                             const btVector3& max) const override {
        const hkAabb box{fromBullet(min), fromBullet(max)};
        hkArray<int> near;
        m_shape.queryAabb(box, near);
        for (int index : near)
            SurfaceTriangle(m_shape.getMesh(), index).visitNear(box, [&](const SurfaceTriangle& triangle) {
                btVector3 corners[] = {toBullet(triangle.corners[0]), toBullet(triangle.corners[1]),
                                       toBullet(triangle.corners[2])};
                callback->processTriangle(corners, 0, index);
            });
    }
    void getAabb(const btTransform& place, btVector3& min, btVector3& max) const override {
        const hkAabb box = m_shape.getAabb(fromBullet(place), 0);
        min = toBullet(box.min);
        max = toBullet(box.max);
    }
    void calculateLocalInertia(btScalar, btVector3& inertia) const override { inertia.setZero(); }
    void setLocalScaling(const btVector3&) override {}
    const btVector3& getLocalScaling() const override { return m_scaling; }
    const char* getName() const override { return "Surface"; }

private:
    const hkTreeShape& m_shape;
    const btVector3 m_scaling{1, 1, 1};
};

bool isIdentity(const btTransform& place) {
    const btMatrix3x3& basis = place.getBasis();
    return place.getOrigin().length2() < 1e-10f && basis[0][0] > 1 - 1e-6f && basis[1][1] > 1 - 1e-6f &&
           basis[2][2] > 1 - 1e-6f;
}

} // namespace

hkRigidBody::Form::Form(const hkShape* shape) : innerRadius(std::numeric_limits<float>::max()) {
    if (shape) {
        const hkMassProperties mass = shape->getMassProperties();
        centre = mass.principalFrame;
        inertia = mass.inertia;
        add(*shape, centre.inverse());
    }
    if (m_parts.empty()) add(std::make_unique<btEmptyShape>(), {});
    if (m_parts.size() > 1 || !isIdentity(m_places.front())) {
        m_compound = std::make_unique<btCompoundShape>(true, static_cast<int>(m_parts.size()));
        for (std::size_t i = 0; i < m_parts.size(); ++i)
            m_compound->addChildShape(m_places[i], m_parts[i].get());
    }
}

void hkRigidBody::Form::add(std::unique_ptr<btCollisionShape> part, const hkTransform& place) {
    m_parts.push_back(std::move(part));
    m_places.push_back(toBullet(place));
}

void hkRigidBody::Form::add(const hkShape& shape, const hkTransform& place) {
    const std::size_t known = m_parts.size();
    switch (shape.getType()) {
    case hkShape::Type::Sphere: {
        const float radius = static_cast<const hkSphereShape&>(shape).getRadius();
        innerRadius = std::min(innerRadius, radius);
        add(std::make_unique<btSphereShape>(radius), place);
        break;
    }
    case hkShape::Type::Capsule: {
        const auto& capsule = static_cast<const hkCapsuleShape&>(shape);
        innerRadius = std::min(innerRadius, capsule.getRadius());
        // Along the second axis, as the capsule's own frame has it.
        add(std::make_unique<btCapsuleShape>(capsule.getRadius(),
                                             (capsule.getEnd() - capsule.getStart()).length3()),
            place * capsule.getMassProperties().principalFrame);
        break;
    }
    case hkShape::Type::ConvexVertices: {
        const auto& hull = static_cast<const hkConvexVerticesShape&>(shape);
        if (!hull.getVertices().empty()) add(makeHull(hull, place, innerRadius), {}); // flat ones have none
        break;
    }
    case hkShape::Type::Transform: {
        const auto& moved = static_cast<const hkTransformShape&>(shape);
        add(moved.getChild(), place * moved.getTransform());
        break;
    }
    case hkShape::Type::List: {
        const auto& list = static_cast<const hkListShape&>(shape);
        for (int i = 0; i < list.getChildCount(); ++i) add(list.getChild(i), place);
        break;
    }
    case hkShape::Type::Tree: {
        const auto& tree = static_cast<const hkTreeShape&>(shape);
        hasSurfaces = true;
        if (tree.getMesh().triangleCount > 0) add(std::make_unique<Surface>(tree), place);
        break;
    }
    }
    if (hasSurfaces || m_parts.size() != known + 1) return;
    const hkVector4 middle = (place * shape.getMassProperties().principalFrame).translation;
    if (known == 0 || middle.length3() < heart.length3()) heart = middle;
}
