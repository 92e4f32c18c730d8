/*
 * Checks class information at run time, the freeing of exceptions and their display, with small
 * classes of its own. Circle derives from Shape and Shape from CObject, but only Circle can be
 * created through its class. CountedError tells by a counter whether it was destroyed.
 */
#include "platform/mfc/Exception.h"
#include "platform/mfc/MessageBox.h"
#include "testkit/Messages.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

class Shape : public CObject {
    DECLARE_DYNAMIC(Shape)
};
IMPLEMENT_DYNAMIC(Shape, CObject)

class Circle : public Shape {
    DECLARE_DYNCREATE(Circle)
protected:
    Circle() = default; // made by its class alone
};
IMPLEMENT_DYNCREATE(Circle, Shape)

struct CountedError : CException {
    // The counter belongs to the test and must outlive the error, whose destructor takes the 1
    // back.
    explicit CountedError(int& count) : CException(true), m_count(count) { ++m_count; }
    ~CountedError() override { --m_count; }
    int& m_count;
};

std::string message(const CException& error, unsigned size = 200) {
    // Filled with question marks, so a message without its closing zero would show them in the
    // result.
    std::string text(size, '?');
    EXPECT_NE(error.GetErrorMessage(text.data(), size), 0);
    return text.c_str();
}

} // namespace

TEST(Object, KnowsItsClass) {
    const std::unique_ptr<CObject> object(RUNTIME_CLASS(Circle)->CreateObject());
    ASSERT_TRUE(object);
    EXPECT_STREQ(object->GetRuntimeClass()->m_lpszClassName, "Circle");
    EXPECT_TRUE(object->IsKindOf(RUNTIME_CLASS(Shape)));
    EXPECT_TRUE(object->IsKindOf(RUNTIME_CLASS(CObject)));
    EXPECT_FALSE(object->IsKindOf(RUNTIME_CLASS(CException)));
    EXPECT_FALSE(Shape().IsKindOf(RUNTIME_CLASS(Circle)));
    // DECLARE_DYNAMIC gives a class its name and base but no way to make objects, hence null.
    EXPECT_EQ(RUNTIME_CLASS(Shape)->CreateObject(), nullptr);
}

TEST(Exception, DeleteFreesOnlyWhatWasMadeForIt) {
    int count = 0;
    (new CountedError(count))->Delete();
    EXPECT_EQ(count, 0);
    try {
        AfxThrowFileException("level.lv2", "No space left on device");
    } catch (CException* error) {
        EXPECT_EQ(message(*error), "\"level.lv2\": No space left on device");
        // A size of 6 leaves room for five characters and the closing zero.
        EXPECT_EQ(message(*error, 6), "\"leve");
        error->Delete();
        // Delete must leave this thrown object alive, since it is used once more here.
        EXPECT_TRUE(error->IsKindOf(RUNTIME_CLASS(CFileException)));
    }
}

TEST(Exception, ReportsInAMessageBox) {
    const testkit::Messages messages{platform::Answer::Retry};
    EXPECT_EQ(CMemoryException().ReportError(MB_RETRYCANCEL | MB_ICONEXCLAMATION | MB_DEFBUTTON2), IDRETRY);
    EXPECT_EQ(messages.last.text, "Out of memory.");
    EXPECT_EQ(messages.last.buttons, platform::Buttons::RetryCancel);
    EXPECT_EQ(messages.last.icon, platform::Icon::Warning);
    // The second of the buttons Retry and Cancel is Cancel, which MB_DEFBUTTON2 selects.
    EXPECT_EQ(messages.last.defaultAnswer, platform::Answer::Cancel);
}
