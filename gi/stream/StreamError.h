#pragma once

#include <exception>

namespace GI {

// A stream that ended too early, could not be written, or held what no writer of ours stores. Thrown by value
// and without a text: only the caller knows which file or message it was.
class StreamError : public std::exception {};

} // namespace GI
