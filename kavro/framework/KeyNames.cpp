/*
 * Turns virtual-key codes and key bindings into readable text. KV_keyText puts the modifiers in
 * front and leaves the key itself to KV_keyName. That one works out digits, letters, numpad and
 * function keys from their ranges, and looks up the rest in a sorted table. A code that is in
 * neither place still gets a word, or an empty string when it is out of range. Nothing here keeps
 * state between calls.
 */
#include "kavro/framework/KeyNames.h"

#include <algorithm>
#include <iterator>

namespace {

// The entries must stay in ascending order of `key`, because KV_keyName searches them by halving;
// an entry out of order could be missed, or hide others. Codes that KV_keyName derives from a
// range are left out.
constexpr struct {
    int key;
    const char* name;
} names[] = {
    {0x01, "LBUTTON"},
    {0x02, "RBUTTON"},
    {0x03, "CANCEL"},
    {0x04, "MBUTTON"},
    {0x05, "XBUTTON1"},
    {0x06, "XBUTTON2"},
    {0x08, "BACK"},
    {0x09, "TAB"},
    {0x0C, "CLEAR"},
    {0x0D, "RETURN"},
    {0x10, "SHIFT"},
    {0x11, "CONTROL"},
    {0x12, "MENU"},
    {0x13, "PAUSE"},
    {0x14, "CAPITAL"},
    {0x15, "KANA"},
    {0x17, "JUNJA"},
    {0x18, "FINAL"},
    {0x19, "HANJA"},
    {0x1B, "ESCAPE"},
    {0x1C, "CONVERT"},
    {0x1D, "NONCONVERT"},
    {0x1E, "ACCEPT"},
    {0x1F, "MODECHANGE"},
    {0x20, "SPACE"},
    {0x21, "PRIOR"},
    {0x22, "NEXT"},
    {0x23, "END"},
    {0x24, "HOME"},
    {0x25, "LEFT"},
    {0x26, "UP"},
    {0x27, "RIGHT"},
    {0x28, "DOWN"},
    {0x29, "SELECT"},
    {0x2A, "PRINT"},
    {0x2B, "EXECUTE"},
    {0x2C, "SNAPSHOT"},
    {0x2D, "INSERT"},
    {0x2E, "DELETE"},
    {0x2F, "HELP"},
    {0x5B, "LWIN"},
    {0x5C, "RWIN"},
    {0x5D, "APPS"},
    {0x5F, "SLEEP"},
    {0x6A, "MULTIPLY"},
    {0x6B, "ADD"},
    {0x6C, "SEPARATOR"},
    {0x6D, "SUBTRACT"},
    {0x6E, "DECIMAL"},
    {0x6F, "DIVIDE"},
    {0x90, "NUMLOCK"},
    {0x91, "SCROLL"},
    {0x92, "OEM_FJ_JISHO"},
    {0x93, "OEM_FJ_MASSHOU"},
    {0x94, "OEM_FJ_TOUROKU"},
    {0x95, "OEM_FJ_LOYA"},
    {0x96, "OEM_FJ_ROYA"},
    {0xA0, "LSHIFT"},
    {0xA1, "RSHIFT"},
    {0xA2, "LCONTROL"},
    {0xA3, "RCONTROL"},
    {0xA4, "LMENU"},
    {0xA5, "RMENU"},
    {0xA6, "BROWSER_BACK"},
    {0xA7, "BROWSER_FORWARD"},
    {0xA8, "BROWSER_REFRESH"},
    {0xA9, "BROWSER_STOP"},
    {0xAA, "BROWSER_SEARCH"},
    {0xAB, "BROWSER_FAVORITES"},
    {0xAC, "BROWSER_HOME"},
    {0xAD, "VOLUME_MUTE"},
    {0xAE, "VOLUME_DOWN"},
    {0xAF, "VOLUME_UP"},
    {0xB0, "MEDIA_NEXT_TRACK"},
    {0xB1, "MEDIA_PREV_TRACK"},
    {0xB2, "MEDIA_STOP"},
    {0xB3, "MEDIA_PLAY_PAUSE"},
    {0xB4, "LAUNCH_MAIL"},
    {0xB5, "LAUNCH_MEDIA_SELECT"},
    {0xB6, "LAUNCH_APP1"},
    {0xB7, "LAUNCH_APP2"},
    {0xBA, "OEM_1"},
    {0xBB, "OEM_PLUS"},
    {0xBC, "OEM_COMMA"},
    {0xBD, "OEM_MINUS"},
    {0xBE, "OEM_PERIOD"},
    {0xBF, "OEM_2"},
    {0xC0, "OEM_3"},
    {0xDB, "OEM_4"},
    {0xDC, "OEM_5"},
    {0xDD, "OEM_6"},
    {0xDE, "OEM_7"},
    {0xDF, "OEM_8"},
    {0xE1, "OEM_AX"},
    {0xE2, "OEM_102"},
    {0xE3, "ICO_HELP"},
    {0xE4, "ICO_00"},
    {0xE5, "PROCESSKEY"},
    {0xE6, "ICO_CLEAR"},
    {0xE7, "PACKET"},
    {0xE9, "OEM_RESET"},
    {0xEA, "OEM_JUMP"},
    {0xEB, "OEM_PA1"},
    {0xEC, "OEM_PA2"},
    {0xED, "OEM_PA3"},
    {0xEE, "OEM_WSCTRL"},
    {0xEF, "OEM_CUSEL"},
    {0xF0, "OEM_ATTN"},
    {0xF1, "OEM_FINISH"},
    {0xF2, "OEM_COPY"},
    {0xF3, "OEM_AUTO"},
    {0xF4, "OEM_ENLW"},
    {0xF5, "OEM_BACKTAB"},
    {0xF6, "ATTN"},
    {0xF7, "CRSEL"},
    {0xF8, "EXSEL"},
    {0xF9, "EREOF"},
    {0xFA, "PLAY"},
    {0xFB, "ZOOM"},
    {0xFC, "NONAME"},
    {0xFD, "PA1"},
    {0xFE, "OEM_CLEAR"},
    {0xFF, "UNDEFINED"},
};

// Asked only after the table has no entry, so it merely chooses between the two words for a code
// without a name.
bool isReserved(int key) {
    return key == 0x0A || key == 0x0B || key == 0x5E || key == 0xB8 || key == 0xB9 ||
           (key >= 0xC1 && key <= 0xD7) || key == 0xE0;
}

} // namespace

// The codes of digits and capital letters equal their characters, so 0x41 gives "A".
std::string KV_keyName(int key) {
    if ((key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z'))
        return std::string(1, static_cast<char>(key));
    // 0x60 gives "NUMPAD0" and 0x69 gives "NUMPAD9".
    if (key >= 0x60 && key <= 0x69) return "NUMPAD" + std::to_string(key - 0x60);
    // The count begins at 1: 0x70 - 0x6F gives "F1", and 0x87 gives "F24".
    if (key >= 0x70 && key <= 0x87) return "F" + std::to_string(key - 0x6F);
    if (key <= 0 || key > 0xFF || key == 0x0E || key == 0x0F) return "";
    const auto* const found =
        std::lower_bound(std::begin(names), std::end(names), key,
                         [](const auto& entry, int wanted) { return entry.key < wanted; });
    // The search stops at the first entry that is not smaller, which need not be the wanted one:
    // 0x07 stops at 0x08, "BACK", and must come out as "UNASSIGNED".
    if (found != std::end(names) && found->key == key) return found->name;
    return isReserved(key) ? "RESERVED" : "UNASSIGNED";
}

// The modifiers come in a fixed order, whatever the order of the bits: FSHIFT and FALT with key
// 0x74 give "ALT-SHIFT-F5".
std::string KV_keyText(const KV_KeyBinding& binding) {
    std::string text;
    if (binding.fVirt & FCONTROL) text += "CTRL-";
    if (binding.fVirt & FALT) text += "ALT-";
    if (binding.fVirt & FSHIFT) text += "SHIFT-";
    return text + KV_keyName(binding.key);
}
