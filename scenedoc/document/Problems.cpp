#include "scenedoc/document/Problems.h"

#include "platform/mfc/MessageBox.h"

#include <algorithm>

void KV_reportProblems(const CString& heading, const std::vector<CString>& lines) {
    if (lines.empty()) return;
    const int count = static_cast<int>(lines.size()), listed = std::min(count, 20);
    CString text = heading;
    for (int i = 0; i < listed; ++i) text += "\n" + lines[i];
    if (count > listed) text.AppendFormat("\nand %d more", count - listed);
    AfxMessageBox(text, MB_OK | MB_ICONEXCLAMATION | MB_SYSTEMMODAL);
}
