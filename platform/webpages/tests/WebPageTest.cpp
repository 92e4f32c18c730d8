/*
 * Writes stylesheets into a temporary folder and checks the page that makeWebPage makes with them,
 * then the cases that must give nothing. The lambda page puts an XML declaration and a stylesheet
 * reference before each text, so that a case varies only the sheet or the body.
 */
#include "platform/webpages/WebPage.h"

#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

TEST(WebPage, IsWhatTheStylesheetMakesOfTheText) {
    const testkit::TemporaryFolder folder;
    const std::string start =
        "<xsl:stylesheet version=\"1.0\" xmlns:xsl=\"http://www.w3.org/1999/XSL/Transform\">"
        "<xsl:output method=\"html\" encoding=\"UTF-8\"/><xsl:template match=\"/\">";
    folder.write("my sheets/a.xsl",
                 start + "<html><head/><body><a href=\"{/level/@name}\"><xsl:value-of "
                         "select=\"/level\"/></a></body></html></xsl:template></xsl:stylesheet>");
    // A working stylesheet one folder up. "../outside.xsl" has to fail because only "my
    // sheets/outside.xsl" is looked for.
    folder.write("outside.xsl", start + "secret</xsl:template></xsl:stylesheet>");
    // Ends inside the open template, so it is not even well-formed; other.xsl below is, but is no
    // stylesheet.
    folder.write("my sheets/broken.xsl", start);
    folder.write("my sheets/other.xsl", "<other/>");
    const auto page = [&](const std::string& sheet, const std::string& rest) {
        return platform::makeWebPage("<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>\r\n"
                                     "<?xml-stylesheet type=\"text/xsl\" href=\"" +
                                         sheet + "\"?>\n" + rest,
                                     folder / "my sheets");
    };
    const std::string level =
        "<level name=\"&quot;&gt;\">5 \x80 \x81 &lt;script&gt;</level>"; // a euro, and no character
    // Byte 0x80 becomes U+20AC although the declaration says ISO-8859-1, and 0x81 becomes U+0081.
    // The quote in the name must not end the attribute.
    EXPECT_THAT(page("a.xsl", level), testing::Optional(AllOf(HasSubstr("charset=UTF-8"),
                                                              HasSubstr("<a href=\"%22&gt;\">5 \u20AC \u0081 "
                                                                        "&lt;script&gt;</a>"))));
    for (const char* sheet : {"", "none.xsl", "broken.xsl", "other.xsl", "../outside.xsl"})
        EXPECT_EQ(page(sheet, level), std::nullopt) << sheet;
    for (const char* text : {"", "<level>", "level"}) EXPECT_EQ(page("a.xsl", text), std::nullopt) << text;
    // Well-formed, but without the instruction that names a stylesheet.
    EXPECT_EQ(platform::makeWebPage(level, folder / "my sheets"), std::nullopt);
    EXPECT_EQ(platform::makeWebPage("", folder / "my sheets"), std::nullopt);
}

} // namespace
