#pragma once

#include "particles/sparkedit/model/Base.h"
#include "particles/sparkedit/pages/ObjectWindow.h"
#include "platform/windows/FormView.h"

#include <memory>

class CEditorDoc;

// The page of one object of the effect: its name, and below it what derived pages add.
//
// Fields are checked when they are taken over, all or none. The object holds what was taken over, by "Ok",
// "Apply" or on the way by some controls; "Cancel" puts back what "Ok" and "Apply" left last.
class CBaseFormView : public CFormView, public PSE_ObjectWindow, public PSE_Page {
    DECLARE_DYNAMIC(CBaseFormView)
    DECLARE_MESSAGE_MAP()

public:
    CEditorDoc& document() const;
    PSE_Base* getObject() const override { return m_object; }
    void setObject(PSE_Base& object) override;
    bool takeOver() override; // an object that is new stays so
    bool holdsInput() override;
    void enterName(); // what is typed next is the name

    // "Apply" by itself, with all that follows from it, and "Ok". False when a field refuses.
    bool commit();
    bool apply();
    bool accept();

protected:
    using CFormView::CFormView;

    void DoDataExchange(CDataExchange* dx) override;
    void OnInitialUpdate() override;
    void OnUpdate(CView* sender, LPARAM hint, CObject* object) override;
    virtual void fillLists() {}
    virtual void enableFields() {} // that others make useful or useless

    // What DoDataExchange works on: a copy, so that a refused field leaves the object whole.
    template <class Object> Object& values() const { return static_cast<Object&>(*m_values); }

    void show();
    void openGraph(const T_GraphEdit& graph) const; // one of values()

private:
    void OnNameTyped();
    void OnApply() { apply(); }
    void OnOk() { accept(); }
    void OnCancel();

    PSE_Base* m_object = nullptr;          // the document's
    std::unique_ptr<PSE_Base> m_committed; // as the last "Ok" or "Apply" left it
    std::unique_ptr<PSE_Base> m_values;
};
