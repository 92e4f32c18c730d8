/*
 * Runs random sequences of rebuilding, moving and posing on three models and checks after each
 * step that skeleton and skin still fit together. The test draws a command, build() or pose()
 * carries it out with random arguments, the scene is rendered, and the world matrices of the bones
 * are compared with skinned vertices. The three models and the frozen poses are shared between
 * commands, so a model may be built from another or from itself and may be given a pose that was
 * taken from a different one.
 */
#include "testkit/Random.h"

#include "models/qm2/ObjectAnimationState.h"
#include "models/qm2/VertexAnimation.h"
#include "models/qm2/tests/Files.h"
#include "outside/enginecore/geometry/SkinMesh.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"

#include <array>

using namespace qm2test;

namespace {

class RandomFigures : public Figure {
protected:
    using Model = QM_VertexAnimation;

    // From 0 to 1 in thousandths, with both ends possible, so a blend may also leave one side out
    // entirely.
    float part() { return float(random.upTo(1001)) / 1000; }
    // From -10 to 29.9 in tenths, so it also asks for times before the first frame.
    float frame() { return float(random.upTo(400)) / 10 - 10; }

    // Of some bones; none means all.
    QM_BoneGroupHandle* anyGroup(Model& model) {
        if (random.upTo(2)) return nullptr;
        const QM_BoneHandle handles[] = {model.getBoneHandle("Hips"), model.getBoneHandle("Arm")};
        // Starting at the hips the group has one or two bones. Starting at the arm there is just
        // one left, so the count never runs past the array.
        const int first = random.upTo(2);
        // There is one group for all calls. It is released from its former skeleton before it is
        // overwritten, and the returned pointer holds good for the latest call's bones only.
        m_group.detach();
        m_group = QM_BoneGroupHandle(1 + random.upTo(2 - first), handles + first);
        m_group.attach(model.getSkeleton());
        return &m_group;
    }

    void pose(Model& model) {
        const int a = random.upTo(2), b = random.upTo(2);
        QM_ObjectAnimationState &one = random.anyOf(m_poses), &two = random.anyOf(m_poses);
        // The second weight is a share of what the first leaves, so the third is never below zero
        // beyond rounding: 0.6 and half of the remainder give 0.6, 0.2 and 0.2.
        const float weight = part(), rest = (1 - weight) * part();
        switch (random.upTo(10)) {
        case 0:
            model.animateObjectFrame(a, frame(), anyGroup(model));
            break;
        case 1:
            // Fits the state to this model before it is filled, as it may be empty or come from
            // another one. The other cases use states just as they are.
            one.construct(model);
            model.freezeAnimationState(&one, anyGroup(model));
            break;
        case 2:
            model.restoreAnimationState(&one);
            break;
        case 3:
            model.crossAnimateObjectFrame(a, frame(), weight, b, frame(), anyGroup(model));
            break;
        case 4:
            model.crossAnimateObjectFrame(a, frame(), weight, b, frame(), rest, a, frame(), anyGroup(model));
            break;
        case 5:
            model.crossAnimateObjectFrame(&one, weight, a, frame(), anyGroup(model));
            break;
        case 6:
            model.crossAnimateObjectFrame(&one, weight, a, frame(), rest, b, frame(), 1 - weight - rest,
                                          anyGroup(model));
            break;
        case 7:
            model.crossAnimateObject(&one, weight, &two, anyGroup(model));
            break;
        case 8:
            model.crossAnimateObject(&one, weight, &two, model.getBoneHandle(random.upTo(2) ? "Hips" : "Arm"),
                                     anyGroup(model));
            break;
        default:
            // Takes a time and not a frame, hence the division by ten, which gives -1 to 2.99.
            model.getSkeleton()->subAnimateObject(a, frame() / 10, weight);
        }
    }

    void build(Model& model) {
        // May be the very model that is being built, so each construct has to cope with a source
        // that is also its target. The last case always does this.
        Model& other = random.anyOf(models);
        switch (random.upTo(7)) {
        case 0:
            return model.construct("figure.qm", "bones", "skin");
        case 1:
            return model.construct(other, nullptr);
        case 2:
            return model.construct(other.getSkeleton(), other.getSkin());
        case 3:
            return model.construct(*other.getSkeleton(), &m_script, 1);
        case 4:
            return model.construct(&other, &m_script, 1);
        case 5:
            return model.construct(&other, random.anyOf(models), nullptr);
        default:
            return model.construct(&model, &m_script, 1);
        }
    }

    // Of a vertex, in the world.
    static M_Vector3 placeOf(const Model& model, unsigned vertex) {
        const P_VirtualObject& object = *model.getSkin()->getMesh(0);
        const auto& skin = dynamic_cast<const P_SkinMesh&>(*object.getPrimitive(0));
        const P_VertexBuffer& buffer = skin.getVertexBuffer();
        // Uses the first bone index and no weights, so it suits vertices that hang on a single
        // bone. Vectors stand on the left: the bone matrix is applied first, then the step into
        // the world.
        return buffer.getPosition(vertex) * *object.getBoneMatrices()[buffer.getMatrixIndex(vertex, 0)] *
               object.getObjectToWorldMatrix();
    }

    testkit::Random random;
    // Members are destroyed in reverse order, so the scene goes before the models that may still
    // be in it.
    std::array<Model, 3> models;
    P_Scene scene;
    P_Camera camera;

private:
    R_Script m_script{"figure.qm"};
    std::array<QM_ObjectAnimationState, 3> m_poses;
    QM_BoneGroupHandle m_group;
};

// Whatever is blended and dressed in whatever order, each arm is as long as it was made, and the skin on it.
TEST_F(RandomFigures, StayInOnePiece) {
    // All three are constructed beforehand, since the first command may already take any of them
    // as a source.
    for (Model& model : models) model.construct("figure.qm", "bones", "skin");
    for (int i = 0; i < testkit::Random::commands(2000); ++i) {
        SCOPED_TRACE(i);
        Model& model = random.anyOf(models);
        switch (random.upTo(8)) {
        case 0:
            build(model);
            break;
        case 1:
            if (model.getParent())
                model.remove();
            else
                model.addTo(&scene);
            break;
        case 2:
            // Turns the model about z and places it 10 to 19 units in front of the camera.
            model.setObjectMatrix(turned(float(random.upTo(360)), {0, 0, float(10 + random.upTo(10))}));
            break;
        default:
            pose(model);
        }
        scene.render(&camera);
        // Looks at each model, not just the changed one, to notice when a command on one disturbs
        // another. Those outside the scene or without a skin are passed over.
        for (const Model& seen : models) {
            if (!seen.getParent() || !seen.getSkinData()) continue;
            const M_Matrix4x3 &hips = seen.getSkeleton()->getMeshByName("Hips")->getObjectToWorldMatrix(),
                              &arm = seen.getSkeleton()->getMeshByName("Arm")->getObjectToWorldMatrix();
            // The arm is attached one unit from the hips, and no blend or turn may change that
            // distance.
            ASSERT_NEAR((arm.translation - hips.translation).length(), 1, 1e-3f);
            ASSERT_LT((placeOf(seen, 0) - hips.translation).length(), 1e-3f);
            // Vertex 0 lies on the hips and vertex 2 at the arm's far end, one unit along the
            // arm's own x axis.
            ASSERT_LT((placeOf(seen, 2) - M_Vector3(1, 0, 0) * arm).length(), 1e-3f);
        }
    }
}

} // namespace
