/*
 * Exercises CString through its public methods, mostly at the edges: positions outside the text,
 * null and empty arguments, bytes beyond ASCII and arguments that refer to the text itself.
 * Several tests change one text step by step, so the order of their lines matters.
 */
#include "platform/mfc/String.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <unordered_set>
#include <vector>

TEST(String, CutsAtAnyPosition) {
    const CString text = "level.lv2";
    EXPECT_EQ(text.Left(5), "level");
    EXPECT_EQ(text.Right(4), ".lv2");
    EXPECT_EQ(text.Mid(6), "lv2");
    EXPECT_EQ(text.Mid(6, 2), "lv");
    // A start of -1 counts as 0 and leaves all 9 characters, while a count of -1 leaves none.
    // Mid(2, 100) stops at the end: 9 - 2 = 7.
    for (int beyond : {-1, 100}) {
        EXPECT_EQ(text.Left(beyond).GetLength(), beyond < 0 ? 0 : 9);
        EXPECT_EQ(text.Right(beyond).GetLength(), beyond < 0 ? 0 : 9);
        EXPECT_EQ(text.Mid(beyond).GetLength(), beyond < 0 ? 9 : 0);
        EXPECT_EQ(text.Mid(2, beyond).GetLength(), beyond < 0 ? 0 : 7);
    }
    EXPECT_EQ(text.SpanExcluding("./"), "level");
    EXPECT_EQ(text.SpanExcluding("/"), text);
    EXPECT_EQ(text.SpanIncluding("elv"), "level");
    EXPECT_EQ(CString(nullptr), "");
    EXPECT_EQ(CString("abc", -1), "");
}

TEST(String, Searches) {
    const CString path = "C:\\levels\\one.lv2";
    EXPECT_EQ(path.Find('\\'), 2);
    EXPECT_EQ(path.Find('\\', 3), 9);
    // "lev" starts at 3, before the place where the search begins.
    EXPECT_EQ(path.Find("lev", 4), -1);
    EXPECT_EQ(path.Find("one", -5), 10);
    EXPECT_EQ(path.Find('C', 100), -1);
    EXPECT_EQ(path.ReverseFind('\\'), 9);
    EXPECT_EQ(path.ReverseFind('/'), -1);
    // The earliest place in the text wins, not the first character of the set: ':' is at 1, '.'
    // only at 13.
    EXPECT_EQ(path.FindOneOf(".:"), 1);
}

TEST(String, Edits) {
    CString text = "one two two";
    EXPECT_EQ(text.Replace("two", "three"), 2);
    EXPECT_EQ(text, "one three three");
    EXPECT_EQ(text.Replace("", "x"), 0);
    // One 'e' in "one" and two in each "three" make 5.
    EXPECT_EQ(text.Replace('e', 'E'), 5);
    EXPECT_EQ(text.Remove('E'), 5);
    EXPECT_EQ(text, "on thr thr");
    // Position 100 means the end and -1 the start, so the lengths go 10, 11, 13. Deleting "on "
    // then leaves 10.
    EXPECT_EQ(text.Insert(100, '!'), 11);
    EXPECT_EQ(text.Insert(-1, "> "), 13);
    EXPECT_EQ(text.Delete(2, 3), 10);
    EXPECT_EQ(text.Delete(50), 10);
    EXPECT_EQ(text, "> thr thr!");

    text = " \t\r\n a b \v\f";
    EXPECT_EQ(text.Trim(), "a b");
    // Without its 'a' the text is " b", which consists of the trimmed characters alone and so
    // vanishes.
    EXPECT_EQ(text.TrimLeft('a').TrimRight("b "), "");
    EXPECT_EQ(CString("\xC4/\xE4Z").MakeLower(), "\xC4/\xE4z"); // letters beyond ASCII stay
    EXPECT_EQ(CString("abc").MakeUpper().MakeReverse(), "CBA");

    std::strcpy(text.GetBuffer(100), "written");
    // With no length given, the text is measured up to the zero that strcpy wrote.
    text.ReleaseBuffer();
    EXPECT_EQ(text.GetLength(), 7);
}

TEST(String, Formats) {
    CString text = "old";
    // The result has to be complete before the old text is given up, or "%s" would read
    // overwritten characters.
    text.Format("%s-%03d", text.GetString(), 7); // its own text among the arguments
    EXPECT_EQ(text, "old-007");
    const std::string large(5000, 'x');
    text.AppendFormat("%s|", large.c_str());
    // 7 characters from before, 5000 and the bar.
    EXPECT_EQ(text.GetLength(), 5008);
    EXPECT_EQ(text.Right(2), "x|");
}

TEST(String, SplitsIntoTokens) {
    const CString text = ";;0.5;1;;2";
    std::vector<CString> pieces;
    int position = 0;
    // The position is tested after each call and before its piece is stored. The last piece, "2",
    // is therefore kept, and the empty result of the call after it is not.
    for (CString piece = text.Tokenize(";", position); position != -1; piece = text.Tokenize(";", position))
        pieces.push_back(piece);
    EXPECT_EQ(pieces, (std::vector<CString>{"0.5", "1", "2"}));
}

TEST(String, ComparesAndJoinsWithOtherTexts) {
    const CString text = "Mesh";
    const std::string standard = "Mesh";
    EXPECT_TRUE(text == "Mesh" && "Mesh" == text && text == standard && standard == text && text != "mesh");
    // As signed characters 0x80 would be negative and come first; as unsigned bytes 127 is below
    // 128.
    EXPECT_TRUE(text < "Mesi" && CString("\x7F") < CString("\x80"));
    EXPECT_EQ(text.CompareNoCase("MESH"), 0);
    EXPECT_LT(text.CompareNoCase("mesi"), 0);
    EXPECT_GT(text.Compare("MESH"), 0);
    // The first + already yields a CString, so the rest of the chain can join characters and
    // standard strings.
    EXPECT_EQ("<" + text + '>' + standard + text, "<Mesh>MeshMesh");
    const std::string_view view = text;
    EXPECT_EQ(CString(view), std::string(text));
    EXPECT_EQ(text[std::size_t(1)], 'e');
    EXPECT_TRUE((std::unordered_set<CString>{"a", "b"}.contains("b")));
}
