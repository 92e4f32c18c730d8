#pragma once

#include "kavro/commands/entities/MeshListDialog.h"

#include <string>

class KV_ChangeKeyframesUndo;

// The keyframes of a dynamic mesh. Where it may only look, all that the user can do is go from one to
// another.
class MFC_KeyFrameDlg : public MFC_MeshListDlg {
    DECLARE_MESSAGE_MAP()

public:
    // Before the first change it makes the undo record, which is the caller's.
    MFC_KeyFrameDlg(KV_LevelEntity* entity, bool viewOnly, KV_ChangeKeyframesUndo*& undo,
                    CWnd* parent = nullptr);
    static void addTemplate(); // for the start of the program

protected:
    BOOL OnInitDialog() override;
    void fillList() override;

    void onAdd();
    void onDelete();
    void onRename();
    void onGoto();
    void onMakeDefault();
    void onMakeLighting();
    void onDoubleClick(NMHDR*, LRESULT*) { onGoto(); }

private:
    void ensureUndo(bool isWork = true);
    std::string getSelected() const; // empty without one
    // Until it is one that no keyframe has; empty when the user gives up.
    std::string askForName(const char* title, const std::string& proposal);
    void gotoKeyframe(const std::string& name);
    CString whyNotDelete(const std::string& name) const; // empty when it can go

    static inline Place s_lastPlace;
    bool m_viewOnly;
    KV_ChangeKeyframesUndo*& m_undo;
};
