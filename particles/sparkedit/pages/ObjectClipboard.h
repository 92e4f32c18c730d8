#pragma once

#include "particles/sparkedit/model/Base.h"

#include <memory>

// Particles and emitters on their way from one effect to another, also in another editor.
void PSE_copy(const PSE_Base& object);
bool PSE_canPaste();
std::unique_ptr<PSE_Base> PSE_paste(); // null when there is none; throws CArchiveException for a damaged one
