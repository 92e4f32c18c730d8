#pragma once

#include "grapheditor/GraphEditFrame.h"
#include "grapheditor/GraphEditView.h"
#include "particles/sparkedit/pages/ObjectWindow.h"

class CEditorDoc;

// A curve of a particle or emitter. Each edit is an undo step of its own.
class CGraphView : public CGraphEditView, public PSE_ObjectWindow {
    DECLARE_DYNCREATE(CGraphView)
    DECLARE_MESSAGE_MAP()

public:
    void showGraph(PSE_Base& object, std::size_t index); // of those that the object has
    std::size_t getIndex() const { return m_index; }

    PSE_Base* getObject() const override { return m_object; }
    void setObject(PSE_Base& object) override;
    void finish() override;

private:
    CEditorDoc& document() const;
    void edited() override;
    template <void (CGraphEditView::*Command)()> void edit(); // by one of the base's commands
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnKeyDown(UINT key, UINT repeats, UINT flags);
    void OnKeyUp(UINT key, UINT repeats, UINT flags);
    void enterNumbers();
    bool scaleFrame(UINT key); // false for a key that does not

    PSE_Base* m_object = nullptr;
    std::size_t m_index = 0;
    int m_layer = 0, m_node = -1, m_nodeCount = 0; // what the user works on, while undo reads it anew
    bool m_hasScaled = false;                      // when the key that is down was pressed
};

class CGraphFrame : public CGraphEditFrame {
    DECLARE_DYNCREATE(CGraphFrame)

public:
    void OnUpdateFrameTitle(BOOL addToTitle) override;

private:
    void closing() override { m_keepsTitle = true; }

    bool m_keepsTitle = false;
};
