/*
 * Turns a failed check into one report text, logs it, and then throws or ends the program. The
 * functions that the macros call all lead to R_AssertionReport::report, where two switches of
 * R_System decide what follows.
 */
#include "bedrock/Assert.h"

#include "bedrock/System.h"

#include <cstdio>
#include <cstdlib>
#include <string>

struct R_AssertionReport {
    static void report(const char* macro, const char* title, const char* expression, const char* file,
                       int line, const char* reason = nullptr) {
        // With errors suppressed the call simply returns, and the program goes on behind the
        // failed check.
        if (R_System::m_bSuppressErrors) return;
        char text[2048];
        std::snprintf(text, sizeof text, "%s( %s )\nFile: %s\nLine: %d%s%s", macro, expression, file, line,
                      reason ? "\n\nReason: " : "", reason ? reason : "");

        const std::string ruler(78, '-');
        Sys->verbose("\n\n%s\n", ruler.c_str());
        // Not given to verbose, which takes a format: an expression such as `a % 2` would be
        // misread there.
        Sys->write(text);
        Sys->verbose("\n%s\n\n", ruler.c_str());

        // Comes after the logging, so the report is in the log even when somebody catches the
        // exception.
        if (R_System::m_bAssertionCreatesException) R_throw<R_DebugException_MacroFailed>(text);
        R_System::m_bSuppressErrors = true; // what fails on the way out is not worth another box
        Sys->terminate(title, text);
    }
};

#define R_REPORTER(NAME, TITLE)                                                                              \
    void R_##NAME##_fails(const char* expression, const char* file, int line, const char* reason) {          \
        R_AssertionReport::report("R_" #NAME, TITLE, expression, file, line, reason);                        \
    }
// This one defines R_ASSERT_fails, which reports under the name "R_ASSERT".
R_REPORTER(ASSERT, "Assertion failed")
R_REPORTER(VERIFY, "Verification failed")
R_REPORTER(ASSERT_POINTER, "Pointer invalid")
R_REPORTER(ASSERT_0_OR_POINTER, "Pointer invalid")
R_REPORTER(ASSERT_POINTER_SIZE, "Pointer size invalid")
R_REPORTER(ASSERT_POINTER_TO_SINGLE, "Pointer doesn't point to an single object")
R_REPORTER(ASSERT_POINTER_TO_ARRAY, "Pointer doesn't point to an array")
R_REPORTER(ASSERT_POINTER_TO_REALLOCATION, "Pointer doesn't point to an reallocation")
#undef R_REPORTER

void R_ILLEGAL_CALL_happened(const char* file, int line) {
    // There is no expression to show, so the parentheses in the report stay empty.
    R_AssertionReport::report("R_ILLEGAL_CALL", "Illegal function call", "", file, line);
}
void R_ASSERT_OBJECT_VALID_fails(const char* file, int line) {
    R_AssertionReport::report("R_ASSERT_OBJECT_VALID", "Object invalid", "", file, line);
}
void R_ASSERT_OBJECT_VALID1_fails(const char* expression, const char* file, int line) {
    R_AssertionReport::report("R_ASSERT_OBJECT_VALID1", "Object invalid", expression, file, line);
}
void R_ASSERT_OBJECT_CONSTRUCTED_fails(const char* file, int line) {
    R_AssertionReport::report("R_ASSERT_OBJECT_CONSTRUCTED", "Object assumed constructed", "", file, line);
}
void R_ASSERT_OBJECT_DESTRUCTED_fails(const char* file, int line) {
    R_AssertionReport::report("R_ASSERT_OBJECT_DESTRUCTED", "Object assumed destructed", "", file, line);
}
