#pragma once

#include "bedrock/Exception.h"

#include <string>

namespace testkit {

// The text of the error that a call throws; empty when it throws none.
template <class Error = R_Exception, class Call> std::string errorOf(Call&& call) {
    try {
        call();
    } catch (const Error* error) {
        return error->getErrorMessage();
    }
    return {};
}

} // namespace testkit
