#pragma once

// The alert of the desktop, as its user has chosen it: something was refused or went wrong.
void MessageBeep();
