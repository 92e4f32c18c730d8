#pragma once

#include "bedrock/Exception.h"

namespace gridbake {

// Why a level cannot be lit.
class GridbakeException : public R_Exception {
public:
    template <class... Arguments> explicit GridbakeException(const char* format, Arguments... arguments) {
        setError(format, arguments...);
    }
};

} // namespace gridbake
