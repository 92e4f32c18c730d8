/*
 * Moves single values between properties and rows, with one overload for each kind of value. Each
 * asks isEdited(), which holds only when applying, and isFilled(), which holds only when filling,
 * so at most one of the two steps runs in a call. Unsigned numbers, floats and G_Color are
 * converted and handed to the overload for int, double or COLORREF.
 */
#include "kavro/properties/OptionExchange.h"

#include "outside/mathgfx/Color.h"
#include "platform/windows/DataExchange.h"

void KV_OptionExchange::exchange(int id, bool& value, const MFC_OptionCheckCtrl::Callback& changed) {
    if (isEdited(id)) m_list.getCheckOption(id, value);
    if (isFilled(id)) m_list.addCheckOption(id, value, false, changed);
}

void KV_OptionExchange::exchange(int id, int& value, int min, int max) {
    if (isEdited(id)) m_list.getIntOption(id, value);
    if (isFilled(id)) m_list.addIntOption(id, value, min, max);
}

void KV_OptionExchange::exchange(int id, unsigned& value, int min, int max) {
    // An unedited value survives the way through int and back, even above INT_MAX, where `number`
    // is negative.
    int number = static_cast<int>(value);
    exchange(id, number, min, max);
    value = static_cast<unsigned>(number);
}

void KV_OptionExchange::exchange(int id, double& value, double min, double max) {
    if (isEdited(id)) m_list.getRealOption(id, value);
    if (isFilled(id)) m_list.addRealOption(id, value, {min, max});
}

void KV_OptionExchange::exchange(int id, float& value, double min, double max) {
    // As a double, 0.1f would be 0.10000000149, which nobody wants to read in a row.
    double number = typedNumber(numberText(value)); // without the digits that only a float has
    exchange(id, number, min, max);
    // Only an edited value is written back, as the detour through text could change the last bits
    // of the others.
    if (isEdited(id)) value = static_cast<float>(number);
}

void KV_OptionExchange::exchange(int id, CString& text) {
    if (isEdited(id)) m_list.getTextOption(id, text);
    if (isFilled(id)) m_list.addTextOption(id, text);
}

void KV_OptionExchange::exchange(int id, CString& text, const std::vector<CString>& choices) {
    if (isEdited(id)) m_list.getTextOption(id, text);
    if (isFilled(id)) m_list.addEnumOption(id, text, choices);
}

void KV_OptionExchange::exchangeFolder(int id, CString& path) {
    if (isEdited(id)) m_list.getTextOption(id, path);
    if (isFilled(id)) m_list.addFileOption(id, path, {});
}

void KV_OptionExchange::exchangeColor(int id, COLORREF& color) {
    if (isEdited(id)) m_list.getColorOption(id, color);
    if (isFilled(id)) m_list.addColorOption(id, color);
}

void KV_OptionExchange::exchangeColor(int id, G_Color& color) {
    // The channels are packed into one number: 10, 20, 30 becomes 0x1E140A and is taken apart
    // again below.
    COLORREF value = RGB(color.r, color.g, color.b);
    exchangeColor(id, value);
    color.r = GetRValue(value);
    color.g = GetGValue(value);
    color.b = GetBValue(value);
}
