#pragma once

#include "curvelib/GraphEdit.h"
#include "platform/windows/Dialog.h"

// The values of a curve's node as numbers, one for each layer.
class CNumericNodeEdit : public CDialog {
public:
    CNumericNodeEdit(T_GraphEdit& graph, T_GraphEditNode& node, CWnd* parent = nullptr);
    static void addTemplate();

private:
    void DoDataExchange(CDataExchange* dx) override;
    BOOL OnInitDialog() override;

    T_GraphEdit& m_graph;
    T_GraphEditNode& m_node;
};
