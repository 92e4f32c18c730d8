#pragma once

#include "platform/windows/Dialog.h"

#include <vector>

class PSE_Base;

// Asks which element a new emission emits, and by which emitter.
class CCfgSelectEmission : public CDialog {
public:
    CCfgSelectEmission(std::vector<PSE_Base*> elements, std::vector<PSE_Base*> emitters,
                       CWnd* parent = nullptr);
    static void addTemplate();

    // After OK.
    PSE_Base *element = nullptr, *emitter = nullptr;

private:
    BOOL OnInitDialog() override;
    void OnOK() override;

    std::vector<PSE_Base*> m_elements, m_emitters;
};
