/*
 * Asks for four numbers one after the other and sets the curve of the document's lightmap pool
 * from them. Each prompt has a validator that picks its rule by the kind of number. The answers
 * are gathered in local variables, so cancelling any prompt leaves the curve as it was.
 */
#include "kavro/commands/lighting/LightingCurveCommand.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/KavroLevel.h"

#include <cmath>

// The rules have to stand in the order of the enumeration Kind, whose value is the index. The
// number is rounded to a float before it is checked, so 255.000001 becomes 255 and is accepted as
// a maximum. Infinity would pass "greater than 0", hence the extra check; `error` is set only on
// refusal.
bool MFC_LightingFloatValidator::validate(const std::string& text, std::string& error) {
    const auto value = static_cast<float>(typedNumber(text.c_str())); // as it is kept
    const struct {
        bool accepted;
        const char* fault;
    } rules[] = {{value > 0, "128-value cannot be <= 0!"},
                 {value > 0, "Lambda cannot be <= 0!"},
                 {value >= 0, "Minimum output value cannot be < 0!"},
                 {value >= 128 && value <= 255, "Maximum output value cannot be > 255 or < 128!"},
                 {value >= 0 && value <= 100, "Equalization percentage must be 0-100!"}};
    const bool accepted = rules[m_kind].accepted && std::isfinite(value);
    if (!accepted) error = rules[m_kind].fault;
    return accepted;
}

// False when the user cancels.
static bool ask(const char* title, const char* prompt, MFC_LightingFloatValidator::Kind kind, float& value) {
    CString text;
    text.Format("%.1f", value);
    // Declared before the dialog, which holds a pointer to it, and so destroyed after it.
    MFC_LightingFloatValidator validator(kind);
    MFC_TextInputDlg dialog(title, prompt, text, &validator);
    if (dialog.DoModal() != IDOK) return false;
    value = static_cast<float>(typedNumber(dialog.getText()));
    return true;
}

bool KV_SetLightingCurveCommand::canExecute() { return MFC_KavroDoc::getActive(); }

KV_CommandResult KV_SetLightingCurveCommand::execute(KV_CommandParams*) {
    using Validator = MFC_LightingFloatValidator;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_LightmapPool& lightmaps = *document.getDocument()->accessLightmapPool();
    KV_LightmapCurve& curve = *lightmaps.getLightmapCurve();
    // The curve keeps the equalization as a fraction and the user sees a percentage: 0.25 is shown
    // as 25.0, and an answer of 40 is stored as 0.4.
    float min = curve.getOutputMin(), middle = curve.getMiddle(), max = curve.getOutputMax(),
          percent = curve.getEqualization() * 100;
    if (!ask("Output minimum", "Enter output min", Validator::OutputMin, min) ||
        !ask("Value that maps to 128", "Enter middle gray", Validator::MiddleGray, middle) ||
        !ask("Output maximum", "Enter output max", Validator::OutputMax, max) ||
        !ask("Equalization-%", "Enter eq-%", Validator::Equalization, percent))
        return KV_NOT_EXECUTED;
    // The order of the arguments differs from that of the prompts: the middle value comes first.
    curve.set(middle, min, max, percent / 100);
    // Marked only after the curve is set, so that what is made anew uses the new values.
    lightmaps.setDirtyFlags();
    document.accessLevel()->invalidateMapping();
    return KV_DOCUMENT_CHANGED;
}
