#pragma once

#include "kavro/framework/Command.h"
#include "kavro/framework/TextDialogs.h"

// Asks how calculated light turns into the colours that are shown. It cannot be undone.
class KV_SetLightingCurveCommand : public KV_Command {
public:
    KV_SetLightingCurveCommand() : KV_Command("", "Change how calculated light is shown") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class MFC_LightingFloatValidator : public MFC_TextInputValidator {
public:
    enum Kind { MiddleGray, Lambda, OutputMin, OutputMax, Equalization };

    explicit MFC_LightingFloatValidator(Kind kind) : m_kind(kind) {}
    bool validate(const std::string& text, std::string& error) override;

private:
    Kind m_kind;
};
