#pragma once

#include "platform/windows/Dialog.h"

#include <string>
#include <vector>

// Asks between which keyframes an animation runs.
class MFC_KeyFrameSelectDlg : public CDialog {
public:
    MFC_KeyFrameSelectDlg(std::vector<std::string> names, CWnd* parent);
    void setInitialSelection(const std::string& start, const std::string& end) {
        m_start = start, m_end = end;
    }
    const std::string& getStart() const { return m_start; }
    const std::string& getEnd() const { return m_end; }

    static void addTemplate(); // for the start of the program

protected:
    BOOL OnInitDialog() override;
    void OnOK() override;

private:
    std::vector<std::string> m_names;
    std::string m_start, m_end;
};
