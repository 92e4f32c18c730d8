#pragma once

#include "platform/mfc/String.h"

#include <vector>

// Tells the user in one message what reading found wrong with many things of one kind: a heading, and a line
// for each of the first twenty. Says nothing when there are none.
void KV_reportProblems(const CString& heading, const std::vector<CString>& lines);
