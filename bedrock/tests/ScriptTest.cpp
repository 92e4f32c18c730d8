#include "bedrock/ScriptLoader.h"
#include "bedrock/tests/TreeTest.h"

#include <gmock/gmock.h>

#include <bit>

namespace {

using testing::HasSubstr;

class Script : public TreeTest {
protected:
    R_Script read(std::string_view text) const {
        folder.write("test.txt", text);
        return R_Script("test.txt");
    }

    std::string failure(std::string_view text) const {
        return errorOf<R_ScriptLoaderException>([&] { read(text); });
    }

    // Reads "[data] value = TEXT;" through one row.
    std::string parse(std::string_view text, const R_Script::Format& format, void* target,
                      unsigned capacity = 256) const {
        R_Script script = read("[data] value = " + std::string(text) + ";");
        const R_Script::Variables table[] = {{"value", target, nullptr, &format, capacity}, {}};
        return errorOf<R_ScriptException_Parsing>([&] { script.parse(table, 0, true); });
    }
};

TEST_F(Script, IsATreeOfBlocksThatIsWalkedByNameAndPosition) {
    R_Script script = read("\xEF\xBB\xBF// messages\r\n"
                           "[FSM_Send]\r\n{\r\n"
                           "  [Msg] Name = \"Go [Home]; now\"; /* none\n */ TYPE=Big ;\r\n"
                           "  [Value] ; [msg] name = \"a\\\"b\"; name = second; [Empty] {}\r\n"
                           "}\r\n"
                           "[ Images ] Smoke01; \"Fire 02\";");
    EXPECT_STREQ(script.getScriptName(), "/test.txt");
    EXPECT_EQ(script.count(), 2u);
    EXPECT_EQ(script.count("[fsm_SEND]"), 1u);
    EXPECT_STREQ(script.getBlockName(1), "images");
    EXPECT_EQ(script.getBlockName(2), nullptr);
    EXPECT_TRUE(script.isParent(0u));
    EXPECT_TRUE(script.isData("Images", 0));
    EXPECT_FALSE(script.isData("images", 1));

    script.lock("fsm_send", 0);
    EXPECT_EQ(script.count("MSG"), 2u);
    EXPECT_EQ(script.getBlockIndex("msg", 1), 2u);
    EXPECT_FALSE(script.isParent("empty", 0) || script.isData("empty", 0));
    {
        const R_ScriptLock message(script, "msg", 0);
        EXPECT_EQ(script.getIndent(), 2);
        EXPECT_STREQ(script.staticNesting(), "[msg]/[fsm_send]/[/test.txt]");
        EXPECT_STREQ(script.getAssignment(0), "\"Go [Home]; now\"");
        EXPECT_STREQ(script.getAssignment("Type", 0), "big");
    }
    {
        const R_ScriptLock message(script, 2);
        EXPECT_EQ(script.countLvalues("NAME"), 2u);
        EXPECT_STREQ(script.getAssignment("name", 0), "second");
        EXPECT_STREQ(script.getAssignment("name", 1), "\"a\\\"b\"");
        EXPECT_EQ(script.getAssignment("name", 2), nullptr);
    }
    EXPECT_EQ(errorOf<R_ScriptException>([&] { script.lock(4); }),
              "R_Script: There is no block number 4\nin [fsm_send]/[/test.txt]!");
    EXPECT_EQ(errorOf<R_ScriptException>([&] { script.lock("msg", 2); }),
              "R_Script: There is no block number 2 named \"msg\"\nin [fsm_send]/[/test.txt]!");
    EXPECT_TRUE(script.unlock());
    EXPECT_FALSE(script.unlock());
    EXPECT_EQ(script.getIndent(), 0);

    // A plain list, as the particle editor keeps its images.
    const R_ScriptLock images(script, 1);
    EXPECT_EQ(script.countLvalues(), 2u);
    EXPECT_STREQ(script.getLvalue(0), "smoke01");
    EXPECT_STREQ(script.getLvalue(1), "Fire 02");
    EXPECT_EQ(script.getAssignment(0), nullptr);
}

TEST_F(Script, SyntaxErrorsNameTheirPlace) {
    const struct {
        const char *text, *message;
    } cases[] = {
        {"\n/* a\n", "Block comment /*...*/ starting\nin line 2 of \"/test.txt\" doesn't end!"},
        {"\n[a] x=1; }", "Closing bracket \"}\" in line 2\nof \"/test.txt\" found without opening bracket!"},
        {"[a] {\n]", "Closing bracket \"]\" in line 2 of\n\"/test.txt\" doesn't fit bracket in line 1 "
                     "(expected: \"}\")!"},
        {"[a] x=\"/*\n", "String marking \"...\" starting\nin line 1 of \"/test.txt\" doesn't end!"},
        {"/*\n\n*/ [a] x=\"\\\"", "String marking \"...\" starting\nin line 3 of \"/test.txt\" doesn't end!"},
        {"[a] {\n\n#include \"b\" }", "#include directive in line 3 of \"/test.txt\"\n"
                                      "can't be used inside a bracketed block (starts in line 1)!"},
        {"#include b.txt", "Syntax error in #include\ndirective in line 1 of \"/test.txt\"!"},
        {"#include \"b.txt\n\"", "Syntax error in #include\ndirective in line 1 of \"/test.txt\"!"},
        {"#include", "Syntax error in #include\ndirective in line 1 of \"/test.txt\"!"},
        {"#INCLUDE <TEST.TXT>",
         "Attempt to include file \"/TEST.TXT\" again in\nline1 of \"/test.txt\" (recursion problem)!"},
        {"[a]\n{\n#define B 1\n}", "#define directive in line 3 of \"/test.txt\"\n"
                                   "can't be used inside a bracketed block (starts in line 2)!"},
        {"#define A // 1", "Syntax error in #define\ndirective in line 1 of \"/test.txt\"!"},
        {"#define\nA 1", "Syntax error in #define\ndirective in line 1 of \"/test.txt\"!"},
        {"#define A(x) x", "Syntax error in #define\ndirective in line 1 of \"/test.txt\"!"},
        {"#define A 1\n#define A 1\n#define a 2",
         "Attempt to re-#define \"a\"\n(originally \"1\")\nas \"2\" in line 3 of \"/test.txt\"!"},
        {"[a] x=1;\n#endif", "Unknown preprocessor directive\nin line 2 of \"/test.txt\"!"},
        {"[a]\n{ [b] x=1;", "File \"/test.txt\" ends with\nopened bracket from line 2!"},
        {"[a] { [ ] x=1; }", "Tag brackets [ ] cannot\nbe empty: block [a]!"},
        {"[a] { [b] }", "Either { } nesting or data must\nfollow each tag in block [a]!"},
        {"[a] { {} }", "There can't be a nested block\nwithout tag inside block [a]!"},
        {"[{[a]x=1;}]", "There can't be a nested block\nwithout tag inside block [/test.txt]!"},
        {"x=1;", "There can't be data\nwithout tag inside block [/test.txt]!"},
        {"[a] x=1; y=2", "Statements separating semicolon\nmissing inside block [a]!"},
        {"[a] =1;", "Left side of an assignment\noperator = is missing in block [a]!"},
        {"[a] x=1\ny=2;", "Only single assignments are supported!\nCheck \"x=...\" in block [a].\n"
                          "(Semicolon missing?)"},
        {"[a] x= ;", "Right side of assignment \"x=\"\nin block [a] cannot be empty!"},
        {"[a] x y=1;", "Left side of an assignment can't\ncontain spaces! Check \"x y=...\" in block [a]."},
        {"[a] x=\"1 2\" 3;",
         "Right side of an assignment can't\ncontain spaces! Check \"x=...\" in block [a]."},
    };
    for (const auto& [text, message] : cases)
        EXPECT_EQ(failure(text), std::string("R_ScriptLoader: ") + message) << text;
    EXPECT_THAT(failure("#define A " + std::string(128, 'x')), HasSubstr("longer than 127 characters"));
    EXPECT_EQ(failure("#define A " + std::string(127, 'x')), "");
}

TEST_F(Script, IncludesAreFoundBesideTheScriptAndBesideTheirIncluder) {
    folder.write("data/main.txt", "#include \"parts/a.txt\"\n#include <parts/a.txt>\n[main] x=1;");
    folder.write("data/parts/a.txt", "#include \"b.txt\" // its neighbour\n[a] x=SIZE;");
    folder.write("data/parts/b.txt", "#define Size 5");
    R_Script script("data/main.txt");
    EXPECT_EQ(script.count("a"), 2u);
    EXPECT_STREQ(File->getCurrentDirectory(), "\\");
    script.lock("a", 1);
    EXPECT_STREQ(script.getAssignment("x", 0), "5");

    // Lines are those of the file at fault.
    folder.write("data/parts/b.txt", "\n\n[b] x=1; >");
    EXPECT_THAT(errorOf<R_ScriptException>([] { R_Script("data/main.txt"); }),
                HasSubstr("\">\" in line 3\nof \"/data/parts/b.txt\""));
    folder.write("data/parts/b.txt", "\n#include \"main.txt\"");
    EXPECT_THAT(errorOf<R_ScriptException>([] { R_Script("data/main.txt"); }),
                HasSubstr("\"/data/main.txt\" again in\nline2 of \"/data/parts/b.txt\""));
    EXPECT_EQ(errorOf([] { R_Script("data/none.txt"); }),
              "File /data/none.txt not found below " + folder.path().string());
    EXPECT_STREQ(File->getCurrentDirectory(), "\\");
}

TEST_F(Script, DefinesReplaceWholeWordsOutsideStrings) {
    R_Script script = read("#define half 50%\n"
                           "#define Scale HALF // of the wall\n"
                           "#define half_wall \"Wall Half\"\n"
                           "#define list { [x] y = scale; }\n"
                           "[scale] a=scale; b=scales; c=\"scale\"; d=(scale,SCALE); e=half_wall; [b] list");
    EXPECT_STREQ(script.getBlockName(0), "50%");
    script.lock(0);
    EXPECT_STREQ(script.getAssignment("a", 0), "50%");
    EXPECT_STREQ(script.getAssignment("b", 0), "scales");
    EXPECT_STREQ(script.getAssignment("c", 0), "\"scale\"");
    EXPECT_STREQ(script.getAssignment("d", 0), "(50%,50%)");
    EXPECT_STREQ(script.getAssignment("e", 0), "\"Wall Half\"");
    script.unlock();
    EXPECT_TRUE(script.isParent("b", 0));
    EXPECT_EQ(failure("#define open {\n[a] open"),
              "R_ScriptLoader: File \"/test.txt\" ends with\nopened bracket from line 2!");
}

// Each of 40 files includes the next one twice.
TEST_F(Script, HostileScriptsEndWithAnError) {
    for (int i = 0; i < 40; ++i) {
        const std::string next = "#include \"" + std::to_string(i + 1) + "\"";
        folder.write(std::to_string(i), next + next);
    }
    folder.write("40", "[a] x=1;");
    EXPECT_THAT(errorOf<R_ScriptLoaderException_OutOfBlockMemory>([] { R_Script("0"); }),
                HasSubstr("SCRIPT_BLOCK_MEMORYFRAME_SIZE"));

    std::string nested;
    for (int i = 0; i < 200'000; ++i) nested += "[a]{";
    nested += "[a]x=1;";
    R_Script script = read(nested + std::string(200'000, '}'));
    while (script.isParent()) script.lock(0u);
    EXPECT_EQ(script.getIndent(), 200'001);
    EXPECT_THAT(script.staticNesting(), testing::EndsWith("]/[a]/[/test.txt]"));
}

TEST_F(Script, ValuesAreReadByTheirFormat) {
    const struct {
        const char* text;
        const R_Script::Format& format;
        double value;
    } numbers[] = {
        {"-12", R_Script::t_int, -12},
        {"+2147483647", R_Script::t_int, 2147483647},
        {"YES", R_Script::t_int, 1},
        {"off", R_Script::t_int, 0},
        {"4294967295", R_Script::t_unsigned, 4294967295},
        {"-1", R_Script::t_unsigned, 4294967295},
        {"ff00FF80", R_Script::t_hex, 0xFF00FF80},
        {"50%", R_Script::t_float, 0.5},
        {"-1.5e2", R_Script::t_float, -150},
        {".25", R_Script::t_float, 0.25},
    };
    for (const auto& [text, format, value] : numbers) {
        std::uint32_t bits = 0xCDCDCDCD;
        EXPECT_EQ(parse(text, format, &bits), "") << text;
        double read = bits;
        if (&format == &R_Script::t_int) read = std::bit_cast<int>(bits);
        if (&format == &R_Script::t_float) read = std::bit_cast<float>(bits);
        EXPECT_EQ(read, value) << text;
    }

    float vector[3] = {};
    EXPECT_EQ(parse("(1,-2.5,50%)", R_Script::t_float3, vector), "");
    EXPECT_THAT(vector, testing::ElementsAre(1, -2.5f, 0.5f));

    char buffer[8] = {};
    EXPECT_EQ(parse("x", R_Script::t_char, buffer), "");
    EXPECT_STREQ(buffer, "x");
    EXPECT_EQ(parse(R"("A \"b\"":)", R_Script::t_string, buffer, 8), "");
    EXPECT_STREQ(buffer, "A \"b\":");
    EXPECT_EQ(parse("\"T\xC3\xBCr\"", R_Script::t_string, buffer, 8), "");
    EXPECT_STREQ(buffer, "T\xFCr");
    static constexpr unsigned sizes[] = {4, 4, 0};
    EXPECT_EQ(parse("\"a:b\":7", {"%s:%d", sizes}, buffer, 4), "");
    EXPECT_STREQ(buffer, "a:b");
    EXPECT_EQ(buffer[4], 7);
}

TEST_F(Script, ValuesThatDoNotFitAreRefused) {
    const struct {
        const char* text;
        const R_Script::Format& format;
    } cases[] = {
        {"maybe", R_Script::t_int},    {"5x", R_Script::t_int},        {"2147483648", R_Script::t_int},
        {"+-5", R_Script::t_int},      {"\"5\"", R_Script::t_int},     {"4294967296", R_Script::t_unsigned},
        {"0x10", R_Script::t_hex},     {"100000000", R_Script::t_hex}, {"1,5", R_Script::t_float},
        {"1e", R_Script::t_float},     {"1e99", R_Script::t_float},    {"nan", R_Script::t_float},
        {"(1,2)", R_Script::t_float3}, {"ab", R_Script::t_char},       {"\"8 letter\"", R_Script::t_string},
    };
    for (const auto& [text, format] : cases) {
        char target[12] = {};
        EXPECT_THAT(parse(text, format, target, 8), HasSubstr("Can't parse")) << text;
    }
    int value;
    EXPECT_EQ(parse("\"A b\"", R_Script::t_int, &value),
              "R_Script: Can't parse assignment to variable \"value\"\nin [data]/[/test.txt]!\n"
              "Assignment: \"\"A b\"\"  Format:\"%d\"");
}

TEST_F(Script, TablesSayWhatABlockMayHold) {
    R_Script script = read("[a] { [b] x=1; [c] x=1; x=2; [b] z=3; [d] y; }");
    int x = 7;
    char y[16] = "kept";
    const R_Script::Variables table[] = {
        {"X", &x, nullptr, &R_Script::t_int}, {"Y", y, "", &R_Script::t_string, sizeof y}, {}};
    const auto parse = [&](const char* name, unsigned index) {
        return errorOf<R_ScriptException>([&] { script.parse(table, name, index, false); });
    };
    script.lock(0u);
    EXPECT_EQ(parse("b", 0), "");
    EXPECT_EQ(x, 1);
    EXPECT_STREQ(y, "kept");
    script.parse(table, 0, true);
    EXPECT_STREQ(y, "");

    EXPECT_EQ(parse("c", 0), "R_Script: Double variables named \"X\"\nin [c]/[a]/[/test.txt]!");
    EXPECT_EQ(parse("b", 1), "R_Script: Unknown variable \"z\"\nin [b]/[a]/[/test.txt]!");
    EXPECT_STREQ(script.getBlockName(), "a");
    R_Script::setIgnoreUnknownVariables(true);
    EXPECT_EQ(parse("b", 1), "R_Script: Variables \"X\" doesn't have a default value\n"
                             "in [b]/[a]/[/test.txt]!\nYou have to assign a value to it.");
    R_Script::setIgnoreUnknownVariables(false);
    // An entry without "=" is not the empty text.
    EXPECT_THAT(errorOf<R_ScriptException>([&] { script.parse(table + 1, "d", 0, true); }),
                HasSubstr("Can't parse assignment to variable \"Y\""));

    const auto check = [&](R_Script::Blocks row, bool allowUnknown) {
        const R_Script::Blocks rows[] = {{"[B]", 0, 2}, row, {}};
        script.unlock();
        return errorOf<R_ScriptException>([&] { script.blockCheck(rows, "a", 0, allowUnknown); });
    };
    EXPECT_EQ(check({"c", 1, 1}, true), "");
    EXPECT_EQ(check({"c", 1, 1}, false), "R_Script: A block \"d\" should not exist\nin [a]/[/test.txt]!");
    EXPECT_EQ(check({"c", 2, 3}, true),
              "R_Script: Block \"c\" has to appear at least\n2 times in [a]/[/test.txt]!");
    EXPECT_EQ(check({"c", 0, 0}, true),
              "R_Script: Block \"c\" has to appear at maximum\n0 times in [a]/[/test.txt]!");
}

} // namespace
