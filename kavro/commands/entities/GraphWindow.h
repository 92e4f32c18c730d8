#pragma once

#include "grapheditor/GraphEditFrame.h"
#include "grapheditor/GraphEditView.h"
#include "scenedoc/animation/MeshAnimation.h"
#include "scenedoc/document/HostInterfaces.h"
#include "scenedoc/entities/Reference.h"

#include <cstdint>
#include <set>

class KV_LevelEntity;

// Where a curve of an animation is edited. What the user changes is what the game will play, at once, and
// each edit is a step to undo.
class KV_GraphEditView : public CGraphEditView {
    DECLARE_DYNCREATE(KV_GraphEditView)
    DECLARE_MESSAGE_MAP()

public:
    KV_GraphEditView() { m_maximumSampleRate = T_GraphEdit::MaximumSampleRate; }

    // In a window of its own.
    static void open(KV_LevelEntity* entity, KV_MeshAnimation* animation, bool rotation);
    bool isAnimationInLevel() const;
    void levelChanged();

protected:
    void edited() override;
    void OnResetAnimation();
    void OnEditUndo();
    void OnUpdateEditUndo(CCmdUI* ui);

private:
    bool canUndo() const;

    KV_Reference<KV_LevelEntity> m_entity;
    KV_Reference<KV_MeshAnimation> m_animation;
    T_GraphEdit m_before = *getGraph(); // the curve as it was before the edit that is under way
    std::set<std::uint64_t> m_steps;    // to undo, that this window has made
};

// Its window, as large as the scene view. It closes with the document, and when the animation goes.
class KV_GraphEditFrame : public CGraphEditFrame, public KV_DocObserver {
    DECLARE_DYNCREATE(KV_GraphEditFrame)

public:
    KV_GraphEditFrame();
    ~KV_GraphEditFrame() override;

    void documentChangedNotification(MFC_KavroDoc* editorDocument, KV_Document* document,
                                     KV_DocObserver* sender) override;
    void documentUpdatedNotification(KV_DocObserver* sender) override;

    void GetMessageString(UINT id, CString& text) const override;
    BOOL OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) override;

protected:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;

private:
    const KV_GraphEditFrame* findOther() const; // null when this is the only one

    bool m_wasLevelMaximized; // it is so again when the last curve goes
};
