/*
 * Checks how the scanner cuts a line into tokens and what the parser makes of them. The scanner
 * tests compare whole token lists, or hold one text against one token type. The parser test sends
 * a table of lines through one Parser, whose analyzer, Accepting, notes what is reported to it, so
 * that both the return value and the error text can be compared. Since the analyzer forgets the
 * previous line at beginLine, one object serves the whole table.
 */
#include "kavro/fsmeditor/Parser.h"

#include <gmock/gmock.h>

#include <vector>

using testing::ElementsAre;

namespace {

// Gives each token as its type name and its text with a blank between, such as "COMMA ,"; the 6
// skips the prefix TOKEN_. The end token is not in the list.
std::vector<std::string> scan(const char* text) {
    Scanner scanner;
    scanner.setInput(text);
    std::vector<std::string> tokens;
    for (Token token = scanner.nextToken(); token.type != TOKEN_EOT; token = scanner.nextToken())
        tokens.push_back(std::string(Scanner::getTokenName(token.type) + 6) + " " + token.text);
    EXPECT_EQ(scanner.nextToken().type, TOKEN_EOT); // again and again
    return tokens;
}

TEST(Scanner, TakesTheLongestToken) {
    // The dash inside 2nd-door belongs to the name, the one before > to the arrow, and the one
    // before 12 is a sign. 0x1F comes as an IDENTIFIER, although there is a TOKEN_HEXNUM.
    EXPECT_THAT(scan("2nd-door->Open_1(-12,1.5, 0x1F);"),
                ElementsAre("IDENTIFIER 2nd-door", "DEREF_OPERATOR ->", "IDENTIFIER Open_1", "OPEN_PAREN (",
                            "INTEGER -12", "COMMA ,", "FLOAT 1.5", "COMMA ,", "WHITE_SPACE  ",
                            "IDENTIFIER 0x1F", "CLOSE_PAREN )", "SEMICOLON ;"));
    EXPECT_THAT(scan("  \tTHIS::Parent::thisOne # ->\n"),
                ElementsAre("WHITE_SPACE   \t", "KEYWORD_THIS THIS",
                            "SCOPE_OPERATOR ::", "KEYWORD_PARENT Parent",
                            "SCOPE_OPERATOR ::", "IDENTIFIER thisOne", "WHITE_SPACE  ", "COMMENT # ->\n"));
    EXPECT_THAT(scan("\"a b\"12."), ElementsAre("STRING \"a b\"", "FLOAT 12."));
    // What is no token comes with the one behind it.
    EXPECT_THAT(scan("a.b c"), ElementsAre("IDENTIFIER a", "ERROR .b", "WHITE_SPACE  ", "IDENTIFIER c"));
    // Nothing is split off here: one ERROR holds the whole input, the x in front included.
    EXPECT_THAT(scan("x>\"open"), ElementsAre("ERROR x>\"open"));
}

TEST(Scanner, MatchesWholeTexts) {
    const struct {
        int type;
        const char *right, *wrong;
    } cases[] = {{TOKEN_INTEGER, "-5", "5x"},
                 {TOKEN_INTEGER, "12", ""},
                 {TOKEN_FLOAT, "5.", "5"},
                 {TOKEN_HEXNUM, "0X1f", "0x"},
                 {TOKEN_IDENTIFIER, "x+", "a b"}};
    // A type has to fit from end to end: 5x begins like an integer, but the x is left over.
    for (const auto& test : cases) {
        EXPECT_TRUE(Scanner::matchesToken(test.type, test.right)) << test.right;
        EXPECT_FALSE(Scanner::matchesToken(test.type, test.wrong)) << test.wrong;
    }
}

// Takes every name, and messages that say by their names how many arguments they have.
class Accepting : public SemanticAnalyzer {
public:
    void reportToken(const Token&, int start, int end, const char* text) override {
        // Reports without a text are passed over, so message stays empty as long as nothing is
        // wrong.
        if (text) message = text, where = {start, end};
    }
    bool checkPathToken(const Token&, int, int, bool&) override { return true; }
    void setReceiverText(const std::string& text) override { receiver = text; }
    bool checkMessageName(const std::string& name, int, int, bool&) override {
        // Open2 gives '2' - '0' = 2, so a message name in these tests has to end in a single
        // digit.
        count = name.back() - '0';
        return true;
    }
    void beginArgument(const Token&, int, int) override {}
    bool checkArgument(const Token&, const std::string& text, int*) override {
        // Noted before the verdict, so a refused argument is in the list too.
        arguments.push_back(text);
        return text != "bad";
    }
    // A fresh object overwrites every field; otherwise the error of one line would still be there
    // when the next, correct one is compared.
    void beginLine() override { *this = {}; }
    int getArgumentCount() override { return count; }
    const char* getErrorText() override { return nullptr; }

    std::string message, receiver;
    std::pair<int, int> where;
    std::vector<std::string> arguments;
    int count = 0;
};

TEST(Parser, ReadsLinesAndSaysWhatIsWrong) {
    const struct {
        const char *line, *error; // null: right; empty: wrong, but still being written
    } cases[] = {
        {"", nullptr},
        {"  ", nullptr},
        {" # note", nullptr},
        {"this->Kill0();", nullptr},
        {"parent::parent::lamp->On0();", nullptr},
        {"::hall::2->Open2( 1 , \"a b\" ) ;", nullptr},
        {"x->M1(::hall::door );", nullptr},
        {"x->M1();", "Too few arguments! Message M1 takes 1 argument!\n"},
        {"x->M0(1);", "Too many arguments! Message M0 takes 0 arguments!\n"},
        {"x->M1(1,2);", "Was expecting a TOKEN_CLOSE_PAREN but got token TOKEN_COMMA(,)!\n"},
        {"x->M1(bad);", "Invalid argument value!! Token : TOKEN_IDENTIFIER (bad)!\n"},
        {"x->M1(this);", "Was parsing a parseSingleParameter but got Token : TOKEN_KEYWORD_THIS (this)!\n"},
        {"x->M0();y", "Was parsing a Message but got Token : TOKEN_IDENTIFIER (y)!\n"},
        {"x ->M0();", "Was expecting a TOKEN_DEREF_OPERATOR but got token TOKEN_WHITE_SPACE( )!\n"},
        {"this::a->M0();", "Was expecting a TOKEN_DEREF_OPERATOR but got token TOKEN_SCOPE_OPERATOR(::)!\n"},
        {"x->M0.();", "Was expecting a TOKEN_OPEN_PAREN but got token TOKEN_ERROR(M0.()!\n"},
        {"(", "Was parsing a Line but got Token : TOKEN_OPEN_PAREN (()!\n"},
        {"x->M1", ""},
        {"x->M1(1", ""},
    };
    Accepting analyzer;
    Parser parser;
    parser.setAnalyzer(&analyzer);
    for (const auto& test : cases) {
        // A null error asks for success, an empty one for failure without a message, as with the
        // unfinished x->M1.
        EXPECT_EQ(parser.parse(test.line, nullptr), !test.error) << test.line;
        EXPECT_EQ(analyzer.message, test.error ? test.error : "") << test.line;
    }
    EXPECT_TRUE(parser.parse("::hall::2->Open2( 1 , \"a b\" ) ;", nullptr));
    EXPECT_EQ(analyzer.receiver, "::hall::2");
    // The blanks around the arguments are gone, but the quotation marks of the string stay.
    EXPECT_THAT(analyzer.arguments, ElementsAre("1", "\"a b\""));
    EXPECT_FALSE(parser.parse("x->M1(bad);", nullptr));
    // The word bad fills the places 6 to 8 of the line, so the end is the place behind it.
    EXPECT_EQ(analyzer.where, std::pair(6, 9));
}

} // namespace
