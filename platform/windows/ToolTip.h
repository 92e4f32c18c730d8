#pragma once

class CWnd;

// What a control or a pane says when the mouse rests on it.
void SetToolTip(CWnd& window, const char* text);
