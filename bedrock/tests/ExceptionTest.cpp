/*
 * Tests how R_Exception makes, keeps and hands out its message, and how R_throw() and the
 * assertion macros throw. R_throw() throws a pointer to one instance for each class, so a handler
 * does not delete it and a later throw changes its text. The localization callback and the
 * assertion setting are global, so each test that sets one puts it back.
 */
#include "bedrock/Assert.h"
#include "bedrock/System.h"
#include "testkit/Errors.h"
#include "testkit/Messages.h"

#include <gmock/gmock.h>

#include <cstring>

using namespace testing;

namespace {

class TestError : public R_Exception {
public:
    TestError() = default;
    // The text goes in as an argument, so that a percent sign in it, as in "100%s", is not taken
    // for a format.
    explicit TestError(const char* text) { setError("%s", text); }
};

TEST(Exception, isThrownAsTheOneInstanceOfItsClass) {
    const R_Exception* first = nullptr;
    try {
        R_throw<TestError>("100%s");
    } catch (const R_Exception* error) {
        EXPECT_STREQ(error->getErrorMessage(), "100%s");
        first = error;
    }
    EXPECT_THROW(
        try { R_throw<TestError>("again"); } catch (const TestError* error) {
            EXPECT_EQ(error, first);
            EXPECT_STREQ(error->getErrorMessage(), "again");
            // Passes the exception on, so that EXPECT_THROW sees its type.
            throw;
        },
        TestError*);
    EXPECT_STREQ(TestError().getErrorMessage(), "Unspecified R_Exception");
}

TEST(Exception, messageOutlivesThreeMoreAndServesTheFourth) {
    const TestError old("old");
    for (int i = 0; i < 3; ++i) TestError("other");
    EXPECT_STREQ(old.getErrorMessage(), "old");
    TestError wrapping;
    // This message is the fourth after old and has old's text as its argument, so that text must
    // stay readable until the new one is made.
    wrapping.setError("the %s one", old.getErrorMessage());
    EXPECT_STREQ(wrapping.getErrorMessage(), "the old one");

    // Longer text is cut: 8191 characters remain of 10000.
    EXPECT_EQ(std::strlen(TestError(std::string(10000, 'x').c_str()).getErrorMessage()), 8191u);
}

TEST(Exception, localizationRewritesTheMessage) {
    R_Exception::setLocalizationCallback(
        [](const R_Exception&, char* buffer, const char*, va_list arguments) {
            std::strcat(std::strcpy(buffer, "FEHLER "), va_arg(arguments, const char*));
        });
    const TestError translated("x");
    // The message was made with the callback in place and keeps its wording after this. Later ones
    // are plain again.
    R_Exception::clearLocalizationCallback();
    EXPECT_STREQ(translated.getErrorMessage(), "FEHLER x");
    EXPECT_STREQ(TestError("x").getErrorMessage(), "x");
}

TEST(Exception, reportsLikeAnyErrorOfTheFramework) {
    const testkit::Messages messages;
    TestError thrown("the disk is full");
    CException& error = thrown;
    error.ReportError();
    EXPECT_THAT(messages.texts, ElementsAre("the disk is full"));

    // Room for eight characters and the closing zero, so the text is cut after "the disk".
    char buffer[9];
    EXPECT_NE(error.GetErrorMessage(buffer, sizeof buffer), 0);
    EXPECT_STREQ(buffer, "the disk");
    EXPECT_TRUE(error.IsKindOf(RUNTIME_CLASS(R_Exception)));
}

TEST(Assert, throwsTheReportWhenAskedTo) {
    Sys->setAssertionCreatesException(true);
    const char* missing = nullptr;
    // The reason keeps its "%s" as it is, since no arguments follow it.
    const std::string report =
        testkit::errorOf<R_DebugException_MacroFailed>([&] { R_ASSERT_POINTER(missing, "50%s off"); });
    Sys->setAssertionCreatesException(false);
    EXPECT_THAT(report,
                MatchesRegex("R_ASSERT_POINTER\\( missing \\)\nFile: .*ExceptionTest.cpp\nLine: [0-9]+"
                             "\n\nReason: 50%s off"));
}

} // namespace
