#include "platform/windows/CmdTarget.h"
#include "platform/windows/Cursor.h"

#include <vector>

// What the pointer looked like before each that waits. It is set as any other look, so that it ends over a
// dialog which asks something meanwhile.
static std::vector<HCURSOR> before;

static void begin() { before.push_back(SetCursor(IDC_WAIT)); }
static void end() {
    if (before.empty()) return;
    SetCursor(before.back());
    before.pop_back();
}

void CCmdTarget::BeginWaitCursor() { begin(); }
void CCmdTarget::EndWaitCursor() { end(); }

CWaitCursor::CWaitCursor() { begin(); }
CWaitCursor::~CWaitCursor() { end(); }
void CWaitCursor::Restore() {
    if (!before.empty()) SetCursor(IDC_WAIT);
}
