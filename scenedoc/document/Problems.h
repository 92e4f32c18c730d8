#pragma once

#include "platform/mfc/String.h"

#include <vector>

// Tells the user in one message what reading found wrong with many things of one kind: a heading, and a line
// for each of the first twenty. Says nothing when there are none.
void KV_reportProblems(const CString& heading, const std::vector<CString>& lines);

// Gathers what single records have to say while many are read, for one message at the end. The outermost one
// tells it; what was found in a stream that could not be read after all goes untold.
class KV_RecordProblems {
public:
    KV_RecordProblems();
    ~KV_RecordProblems();
    KV_RecordProblems(const KV_RecordProblems&) = delete;
    KV_RecordProblems& operator=(const KV_RecordProblems&) = delete;

    static void add(const CString& line); // told at once where nobody gathers

private:
    const bool m_isOutermost;
    const std::size_t m_linesBefore;
    const int m_exceptionsBefore;
};
