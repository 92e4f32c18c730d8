#pragma once

#include "platform/windows/Types.h"

#include <vector>

class CWnd;

// Keys that stand for commands.
inline constexpr BYTE FVIRTKEY = 1, FSHIFT = 4, FCONTROL = 8, FALT = 16;

struct ACCEL {
    BYTE fVirt; // FVIRTKEY and the modifiers that must be held; without FVIRTKEY `key` is a character
    WORD key;
    WORD cmd;
};

using AcceleratorTable = std::vector<ACCEL>; // as resources<AcceleratorTable>() keeps them
using HACCEL = const AcceleratorTable*;

// Throws std::invalid_argument when one key stands for two commands, since the second would never be reached.
// Every table that becomes a resource is looked at.
void checkResource(const AcceleratorTable& keys);

HACCEL CreateAcceleratorTable(const ACCEL* entries, int count); // null for an empty one
BOOL DestroyAcceleratorTable(HACCEL table);
HACCEL LoadAccelerators(UINT id); // null when there is none; belongs to the program

// Sends the command of a key to the window, once for each press when the key moves nothing. TRUE when the key
// stands for one, even for one that is disabled. A text that is being edited keeps the keys that it is edited
// with: "H" is a letter there, and Return its end.
BOOL TranslateAccelerator(CWnd* window, HACCEL table, const MSG* message);
