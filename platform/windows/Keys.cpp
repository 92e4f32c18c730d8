#include "platform/windows/Keys.h"

#include "platform/windows/Keyboard.h"
#include "platform/windows/WindowEvents.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QTimer>
#include <algorithm>
#include <string_view>
#include <utility>

static int keypadKey(int key) {
    if (key >= Qt::Key_0 && key <= Qt::Key_9) return VK_NUMPAD0 + key - Qt::Key_0;
    switch (key) {
    case Qt::Key_Asterisk:
        return VK_MULTIPLY;
    case Qt::Key_Plus:
        return VK_ADD;
    case Qt::Key_Minus:
        return VK_SUBTRACT;
    case Qt::Key_Period:
    case Qt::Key_Comma: // what the key types in some languages
        return VK_DECIMAL;
    case Qt::Key_Slash:
        return VK_DIVIDE;
    }
    return 0;
}

// Qt names a key after the character that it types, a virtual key after the one on an American keyboard
// without Shift.
static int characterKey(int key) {
    if ((key >= Qt::Key_A && key <= Qt::Key_Z) || (key >= Qt::Key_0 && key <= Qt::Key_9)) return key;
    static constexpr struct {
        char16_t characters[3]; // the second one with Shift
        int virtualKey;
    } keys[] = {
        {u";:", VK_OEM_1},      {u"=+", VK_OEM_PLUS}, {u",<", VK_OEM_COMMA}, {u"-_", VK_OEM_MINUS},
        {u".>", VK_OEM_PERIOD}, {u"/?", VK_OEM_2},    {u"`~", VK_OEM_3},     {u"[{", VK_OEM_4},
        {u"\\|", VK_OEM_5},     {u"]}", VK_OEM_6},    {u"'\"", VK_OEM_7},
    };
    for (const auto& candidate : keys)
        if (key == candidate.characters[0] || key == candidate.characters[1]) return candidate.virtualKey;
    return 0;
}

static int namedKey(int key) {
    if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return VK_F1 + key - Qt::Key_F1;
    static constexpr struct {
        int key, virtualKey;
    } keys[] = {
        {Qt::Key_Escape, VK_ESCAPE},   {Qt::Key_Tab, VK_TAB},           {Qt::Key_Backtab, VK_TAB},
        {Qt::Key_Backspace, VK_BACK},  {Qt::Key_Return, VK_RETURN},     {Qt::Key_Enter, VK_RETURN},
        {Qt::Key_Insert, VK_INSERT},   {Qt::Key_Delete, VK_DELETE},     {Qt::Key_Pause, VK_PAUSE},
        {Qt::Key_Print, VK_SNAPSHOT},  {Qt::Key_Clear, VK_CLEAR},       {Qt::Key_Home, VK_HOME},
        {Qt::Key_End, VK_END},         {Qt::Key_Left, VK_LEFT},         {Qt::Key_Up, VK_UP},
        {Qt::Key_Right, VK_RIGHT},     {Qt::Key_Down, VK_DOWN},         {Qt::Key_PageUp, VK_PRIOR},
        {Qt::Key_PageDown, VK_NEXT},   {Qt::Key_Shift, VK_SHIFT},       {Qt::Key_Control, VK_CONTROL},
        {Qt::Key_Alt, VK_MENU},        {Qt::Key_AltGr, VK_MENU},        {Qt::Key_CapsLock, VK_CAPITAL},
        {Qt::Key_NumLock, VK_NUMLOCK}, {Qt::Key_ScrollLock, VK_SCROLL}, {Qt::Key_Space, VK_SPACE},
        {Qt::Key_Menu, VK_APPS},       {Qt::Key_Meta, VK_LWIN},         {Qt::Key_Help, VK_HELP},
    };
    for (const auto& candidate : keys)
        if (key == candidate.key) return candidate.virtualKey;
    return 0;
}

// Keys that are told by their place on the keyboard. The row of digits types other characters with Shift, and
// in some languages without; the operators of the number pad type none while Ctrl and Alt are held.
static int keyAt(quint32 place) {
    constexpr quint32 firstDigit = 10, lastDigit = 19;
    if (place >= firstDigit && place <= lastDigit) return '0' + static_cast<int>(place - firstDigit + 1) % 10;
    switch (place) {
    case 63:
        return VK_MULTIPLY;
    case 82:
        return VK_SUBTRACT;
    case 86:
        return VK_ADD;
    case 106:
        return VK_DIVIDE;
    }
    return 0;
}

// Letters of other scripts count as the Latin ones that others have there. So do the signs among them, such
// as the one where Greeks have no Q, as soon as a letter has shown the script.
static int foreignLetter(const QKeyEvent& event) {
    static constexpr struct {
        quint32 first;
        std::string_view letters;
    } rows[] = {{24, "QWERTYUIOP"}, {38, "ASDFGHJKL"}, {52, "ZXCVBNM"}};
    static bool isForeign = false;
    const quint32 place = event.nativeScanCode();
    for (const auto& [first, letters] : rows) {
        if (place < first || place >= first + letters.size()) continue;
        const auto character = static_cast<char32_t>(event.key());
        const bool isLetter = QChar::isLetter(character);
        if (isLetter && event.modifiers() & Qt::ControlModifier) return 0; // Qt has found the Latin one
        if (isLetter) isForeign = QChar::script(character) != QChar::Script_Latin;
        return isForeign ? letters[place - first] : 0;
    }
    return 0;
}

int virtualKey(const QKeyEvent& event) {
    const int key = event.key();
    if (event.modifiers() & Qt::KeypadModifier)
        if (const int found = keypadKey(key)) return found;
    if (const int found = namedKey(key)) return found;
    if (const int found = keyAt(event.nativeScanCode())) return found;
    if (const int found = foreignLetter(event)) return found;
    if (const int found = characterKey(key)) return found;
    return event.text().isEmpty() ? 0 : VK_PACKET;
}

short GetKeyState(int virtualKey) { return WindowEvents::instance().keyboard.isDown(virtualKey) ? -1 : 0; }

short GetAsyncKeyState(int virtualKey) { return GetKeyState(virtualKey); }

bool wasPressedMeanwhile(int virtualKey) {
    WindowEvents& events = WindowEvents::instance();
    events.takeInput();
    const std::vector<WindowEvents::Taken> taken = std::exchange(events.taken, {});
    return std::ranges::any_of(taken, [&](const auto& input) { return input.key == virtualKey; });
}

UINT takeWaitingMessage() {
    WindowEvents& events = WindowEvents::instance();
    if (events.taken.empty()) events.takeInput();
    if (events.taken.empty()) return 0;
    const WindowEvents::Taken first = events.taken.front();
    events.taken.erase(events.taken.begin());
    if (QObject* const window = first.window) // timers wait until the work is done
        QTimer::singleShot(1, window, [window] { QMetaObject::invokeMethod(window, "close"); });
    return first.message;
}
