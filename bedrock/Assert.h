/*
 * Provides the checking macros, the functions they call on failure and the exception classes for
 * such failures. A macro tests its condition in place and calls its function only when that fails,
 * handing over the source text of the condition with file and line.
 */
#pragma once

#include "bedrock/Exception.h"

// Checks that stay in release builds. A failed one is logged, then shown to the user before the program ends;
// after R_System::setAssertionCreatesException(true) it throws R_DebugException_MacroFailed instead.
// The forms with a reason take it as their last argument.

class R_DebugException : public R_Exception {
protected:
    // Protected, so that this class serves for catching and only the classes derived from it can
    // be made.
    R_DebugException() = default;
};

// Each class differs only in the words before the report.
#define R_DEBUG_EXCEPTION(NAME, FORMAT)                                                                      \
    class R_DebugException_##NAME : public R_DebugException {                                                \
    public:                                                                                                  \
        explicit R_DebugException_##NAME(const char* report) { setError(FORMAT, report); }                   \
    };
// Adds no words of its own, because the report already begins with the macro's name.
R_DEBUG_EXCEPTION(MacroFailed, "%s")
R_DEBUG_EXCEPTION(Assert, "Assertion failed:\n\n%s")
R_DEBUG_EXCEPTION(Verify, "Verification failed:\n\n%s")
R_DEBUG_EXCEPTION(AssertPointer, "Pointer assertion failed:\n\n%s")
R_DEBUG_EXCEPTION(Assert0OrPointer, "Pointer assertion failed:\n\n%s")
R_DEBUG_EXCEPTION(AssertPointerSize, "Pointer size assertion failed:\n\n%s")
R_DEBUG_EXCEPTION(AssertPointerToSingle, "Pointer to single object assertion failed:\n\n%s")
R_DEBUG_EXCEPTION(AssertPointerToArray, "Pointer to array assertion failed:\n\n%s")
R_DEBUG_EXCEPTION(AssertPointerToReallocation, "Pointer to reallocation assertion failed:\n\n%s")
R_DEBUG_EXCEPTION(IllegalFunctionCall, "Illegal function call:\n\n%s")
R_DEBUG_EXCEPTION(AssertObjectValid, "Object invalid:\n\n%s")
R_DEBUG_EXCEPTION(AssertObjectValid1, "Object invalid:\n\n%s")
R_DEBUG_EXCEPTION(AssertObjectConstructed, "Object assumed constructed:\n\n%s")
R_DEBUG_EXCEPTION(AssertObjectDestructed, "Object assumed destructed:\n\n%s")
#undef R_DEBUG_EXCEPTION

void R_ASSERT_fails(const char* expression, const char* file, int line, const char* reason = nullptr);
// None of these functions is marked noreturn: while errors are suppressed they come back, and the
// code behind the check runs.
void R_VERIFY_fails(const char* expression, const char* file, int line, const char* reason = nullptr);
void R_ILLEGAL_CALL_happened(const char* file, int line);
void R_ASSERT_POINTER_fails(const char* expression, const char* file, int line, const char* reason = nullptr);
void R_ASSERT_0_OR_POINTER_fails(const char* expression, const char* file, int line,
                                 const char* reason = nullptr);
void R_ASSERT_POINTER_SIZE_fails(const char* expression, const char* file, int line,
                                 const char* reason = nullptr);
void R_ASSERT_POINTER_TO_SINGLE_fails(const char* expression, const char* file, int line,
                                      const char* reason = nullptr);
void R_ASSERT_POINTER_TO_ARRAY_fails(const char* expression, const char* file, int line,
                                     const char* reason = nullptr);
void R_ASSERT_POINTER_TO_REALLOCATION_fails(const char* expression, const char* file, int line,
                                            const char* reason = nullptr);
// The checks of objects take no reason, and only VALID1 passes an expression.
void R_ASSERT_OBJECT_VALID_fails(const char* file, int line);
void R_ASSERT_OBJECT_VALID1_fails(const char* expression, const char* file, int line);
void R_ASSERT_OBJECT_CONSTRUCTED_fails(const char* file, int line);
void R_ASSERT_OBJECT_DESTRUCTED_fails(const char* file, int line);

// The expression is evaluated exactly once, in release builds too, so it may have effects the
// program needs. `R_ASSERT(n > 0)` passes "n > 0", file and line; `R_ASSERT(n > 0, "empty")` adds
// "empty" as the reason. A comma outside parentheses within the condition would start the reason.
#define R_ASSERT(EXPRESSION, ...)                                                                            \
    ((EXPRESSION) ? void() : R_ASSERT_fails(#EXPRESSION, __FILE__, __LINE__ __VA_OPT__(, ) __VA_ARGS__))
// Tests just as R_ASSERT does; only the name and title in the report differ.
#define R_VERIFY(EXPRESSION, ...)                                                                            \
    ((EXPRESSION) ? void() : R_VERIFY_fails(#EXPRESSION, __FILE__, __LINE__ __VA_OPT__(, ) __VA_ARGS__))
// Has no condition: reaching it is the failure.
#define R_ILLEGAL_CALL() R_ILLEGAL_CALL_happened(__FILE__, __LINE__)
// Tells null from non-null and nothing more about the pointer.
#define R_ASSERT_POINTER(POINTER, ...)                                                                       \
    ((POINTER) ? void() : R_ASSERT_POINTER_fails(#POINTER, __FILE__, __LINE__ __VA_OPT__(, ) __VA_ARGS__))
