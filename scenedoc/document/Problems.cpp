/*
 * Collects complaints in a list shared by all nested gatherers and shows them in one message when
 * the outermost ends.
 */
#include "scenedoc/document/Problems.h"

#include "platform/mfc/MessageBox.h"

#include <algorithm>
#include <exception>
#include <utility>

void KV_reportProblems(const CString& heading, const std::vector<CString>& lines) {
    if (lines.empty()) return;
    // With 23 lines, 20 are shown, followed by "and 3 more".
    const int count = static_cast<int>(lines.size()), listed = std::min(count, 20);
    CString text = heading;
    for (int i = 0; i < listed; ++i) text += "\n" + lines[i];
    if (count > listed) text.AppendFormat("\nand %d more", count - listed);
    AfxMessageBox(text, MB_OK | MB_ICONEXCLAMATION | MB_SYSTEMMODAL);
}

static bool isGathering = false;
static std::vector<CString> gathered;

// The exchange yields false only for the first gatherer, which makes that one the outermost.
KV_RecordProblems::KV_RecordProblems()
    : m_isOutermost(!std::exchange(isGathering, true)), m_linesBefore(gathered.size()),
      m_exceptionsBefore(std::uncaught_exceptions()) {}

KV_RecordProblems::~KV_RecordProblems() {
    // More exceptions in flight than at the start mean that this scope is being unwound, so only
    // its own lines are dropped.
    if (std::uncaught_exceptions() > m_exceptionsBefore) gathered.resize(m_linesBefore);
    if (!m_isOutermost) return;
    isGathering = false;
    KV_reportProblems("Not everything could be read as it was saved:", std::exchange(gathered, {}));
}

void KV_RecordProblems::add(const CString& line) {
    if (isGathering)
        gathered.push_back(line);
    else
        AfxMessageBox(line, MB_OK | MB_ICONEXCLAMATION);
}
