/*
 * Moves meshes between keyframes, plays their animations, and opens the dialogs for animations and
 * keyframes. The commands that move meshes share one undo record, KV_GotoKeyframeUndo, which holds
 * where each mesh stood and at which keyframe. The dialog commands get their record from the
 * dialog: it stays null if nothing was changed, and otherwise goes on the undo stack when the
 * dialog has closed. What the animation dialog was closed for, playing or a curve window, starts
 * after that.
 */
#include "kavro/commands/entities/KeyframeCommands.h"

#include "kavro/commands/entities/AnimationDialog.h"
#include "kavro/commands/entities/GraphWindow.h"
#include "kavro/commands/entities/KeyframeDialog.h"
#include "kavro/commands/entities/SceneViewFinder.h"
#include "kavro/edits/AnimationUndo.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/MeshInterface.h"

#include <algorithm>

namespace {

// Null gives false, so callers can pass on what they find without a test of their own.
bool isDynamicMesh(const KV_LevelEntity* entity) {
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    return mesh && mesh->isDynamic();
}

// The one under the mouse, or else the one that is selected alone: after a playback the mouse may be beside
// it.
KV_LevelEntity* findDynamicMesh(const MFC_KavroDoc& document) {
    if (isDynamicMesh(document.getActiveEntity())) return document.getActiveEntity();
    KV_LevelEntity* const selected = document.accessSelection()->getOnly();
    return isDynamicMesh(selected) ? selected : nullptr;
}

// Where meshes stood, and at which keyframe.
class KV_GotoKeyframeUndo : public KV_UndoOperation {
public:
    explicit KV_GotoKeyframeUndo(KV_Command* command) : KV_UndoOperation(command) { isWork = false; }
    // Has to be called before the mesh moves, and only for entities with a KV_AnimationInterface;
    // for others the cast throws.
    void add(KV_LevelEntity* entity) {
        m_places.push_back({KV_SavedTransform(entity), animationOf(entity).getCurrentKeyframe()});
    }
    // Lets a caller keep the first place of a mesh. A second entry would hold a place from the
    // middle of the step, and undo, which goes from first to last, would end there.
    bool holds(const KV_LevelEntity* entity) const {
        return std::ranges::any_of(m_places,
                                   [=](const Place& place) { return place.saved.entity == entity; });
    }
    // False when all of them are there still.
    bool hasMoved() const {
        // A mesh counts as moved if its placement or its current keyframe differs; one such mesh
        // is enough.
        return std::ranges::any_of(m_places, [](const Place& place) {
            const KV_LevelEntity& entity = *place.saved.entity;
            return place.saved.placement != M_Matrix4x3d(entity.getRotation(), entity.getPosition()) ||
                   place.keyframe != animationOf(place.saved.entity).getCurrentKeyframe();
        });
    }
    // Playback ends first, or it would go on moving a mesh that has just been put back. The
    // keyframe is only set, not gone to, because the mesh may have stood somewhere else than the
    // keyframe says.
    void undo() override {
        for (const Place& place : m_places) {
            KV_stopPlayback(place.saved.entity);
            place.saved.restore();
            animationOf(place.saved.entity).setCurrentKeyframe(place.keyframe);
        }
        destroy();
    }

private:
    static KV_AnimationInterface& animationOf(KV_LevelEntity* entity) {
        return dynamic_cast<KV_AnimationInterface&>(*entity);
    }
    struct Place {
        KV_SavedTransform saved;
        std::string keyframe;
    };
    std::vector<Place> m_places;
};

} // namespace

// --- all meshes

bool KV_GotoDefaultKeyframesCommand::canExecute() {
    if (!MFC_KavroDoc::getActive()) return false;
    // Stops at the first dynamic mesh; the tree is searched to its end only if there is none.
    for (KV_PreIterator i = MFC_KavroDoc::getActive()->accessLevel()->createIterator(); !i.end(); ++i)
        if (isDynamicMesh(*i)) return true;
    return false;
}

// Every dynamic mesh is recorded before it moves, since it shows only afterwards whether any of
// them was elsewhere.
KV_CommandResult KV_GotoDefaultKeyframesCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    auto* const undo = R_new<KV_GotoKeyframeUndo>(this);
    document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
        if (!isDynamicMesh(entity)) return;
        undo->add(entity);
        KV_stopPlayback(entity);
        auto& animation = dynamic_cast<KV_AnimationInterface&>(*entity);
        // Which keyframe is meant was fixed when the command was made; the two variants share
        // everything else.
        animation.gotoKeyframe(m_useDefault ? animation.getDefaultKeyframe()
                                            : animation.getLightingKeyframe());
    });
    // If all meshes were already at their keyframes, the record is dropped and no empty step is
    // left to undo.
    if (!undo->hasMoved()) {
        undo->destroy();
        return KV_DONE;
    }
    document.getUndoStack()->push(undo);
    return KV_DOCUMENT_CHANGED;
}

// --- playing

bool KV_PlayAnimationCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

// Expects parameters that name the animation and its mesh. Without either, or without a scene
// view, it stops before the undo stack is touched.
KV_CommandResult KV_PlayAnimationCommand::execute(KV_CommandParams* params) {
    MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    MFC_SceneView* const view = KV_findSceneView();
    if (!params->animation || !params->parent || !view) return KV_NOT_EXECUTED;
    KV_UndoStack& steps = *document->getUndoStack();
    // The type alone does not tell whose step it is, as KV_GotoDefaultKeyframesCommand leaves the
    // same kind of record. The command is compared too, so playing never extends that step.
    auto* undo = dynamic_cast<KV_GotoKeyframeUndo*>(steps.getLast());
    // What is played in a row is one step: whoever watches doors is soon back at what came before.
    if (!undo || undo->command != this) steps.push(undo = R_new<KV_GotoKeyframeUndo>(this));
    // If a door is opened and then closed, the step holds it once, as it stood before it opened,
    // and a single undo goes back there. Another mesh played next is added to the same step.
    if (!undo->holds(params->parent)) undo->add(params->parent);
    // There it stands from now on; only pictures have it on its way.
    dynamic_cast<KV_AnimationInterface&>(*params->parent).gotoKeyframe(params->animation->getEndFrame());
    app->startAnimation(params->animation, params->parent, view, document);
    return KV_DOCUMENT_CHANGED;
}

KV_CommandResult KV_ToggleAnimateModeCommand::execute(KV_CommandParams*) {
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (!frame) return KV_NOT_EXECUTED;
    frame->toggleAnimate();
    return KV_DONE;
}

// --- dialogs

// The trigger of a door often hides it from the mouse.
static constexpr const char* nothingMoves = "Point at a mesh that can move (D), or select it in the tree. "
                                            "A closed prefab has to be opened first (R).";

const char* KV_ShowAnimationMgrCommand::getRefusal() const { return nothingMoves; }
const char* KV_ShowKeyFrameMgrCommand::getRefusal() const { return nothingMoves; }

bool KV_ShowAnimationMgrCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && findDynamicMesh(*document);
}

// The dialog fills undo through the reference it is given, at its first change. canExecute() has
// made sure that there is a mesh.
KV_CommandResult KV_ShowAnimationMgrCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_LevelEntity* const entity = findDynamicMesh(document);
    KV_ChangeAnimationsUndo* undo = nullptr;
    MFC_AnimationDlg dialog(entity, undo);
    dialog.DoModal();
    if (undo) {
        undo->command = this;
        // Pushed before anything is played, so that playing finds this record on top and starts a
        // step of its own.
        document.getUndoStack()->push(undo);
    }
    // What follows the dialog is a step after it.
    KV_MeshAnimation* const animation = dialog.getChosen();
    // The result of playing counts only if the dialog changed nothing; with an undo record the
    // document has changed in any case.
    KV_CommandResult result = KV_DONE;
    if (dialog.getNext() == MFC_AnimationDlg::Play) {
        KV_CommandParams params;
        params.animation = animation;
        params.parent = entity;
        result = KV_CommandsMgr::instance().findCommandByName("KV_PlayAnimationCommand")->execute(&params);
    } else if (dialog.getNext() != MFC_AnimationDlg::Nothing) {
        KV_GraphEditView::open(entity, animation, dialog.getNext() == MFC_AnimationDlg::EditRotation);
    }
    return undo ? KV_DOCUMENT_CHANGED : result;
}

// Also decides how execute() will open the dialog, so it has to be asked first.
bool KV_ShowKeyFrameMgrCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return false;
    // Those of a closed prefab are only shown.
    m_viewOnly =
        !isDynamicMesh(document->getActiveEntity()) && isDynamicMesh(document->getActivePortalEntity());
    // A moving mesh in a closed prefab under the mouse goes before one that is selected alone, and
    // execute() chooses in the same order.
    return m_viewOnly || findDynamicMesh(*document);
}

KV_CommandResult KV_ShowKeyFrameMgrCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const bool viewOnly = m_viewOnly; // menus ask again while the dialog is open
    // Fetched before clearActive, which would leave nothing to ask for.
    KV_LevelEntity* const entity = viewOnly ? document.getActivePortalEntity() : findDynamicMesh(document);
    if (viewOnly) document.clearActive(false);
    KV_ChangeKeyframesUndo* undo = nullptr;
    MFC_KeyFrameDlg(entity, viewOnly, undo).DoModal();
    if (!undo) return KV_DONE;
    // Whatever was changed while looking is taken back at once, and no step is left on the stack.
    if (viewOnly) {
        undo->undo();
        return KV_DONE;
    }
    undo->command = this;
    document.getUndoStack()->push(undo);
    return KV_DOCUMENT_CHANGED;
}
