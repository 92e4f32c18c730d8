#pragma once

#include <string>

// What a message line consists of.
enum TokenType : int {
    TOKEN_IDENTIFIER = 0, // may begin with a digit: "2nd_door"
    TOKEN_SCOPE_OPERATOR,
    TOKEN_DEREF_OPERATOR,
    TOKEN_WHITE_SPACE,
    TOKEN_OPEN_PAREN,
    TOKEN_CLOSE_PAREN,
    TOKEN_COMMA,
    TOKEN_SEMICOLON,
    TOKEN_STRING,
    TOKEN_INTEGER,
    TOKEN_FLOAT,
    TOKEN_HEXNUM,
    TOKEN_EOL,
    TOKEN_EOT,
    TOKEN_COMMENT,
    // What no text is by itself.
    TOKEN_ERROR = 16,
    TOKEN_INCOMPLETE_TOKEN = 17, // a name that may still become right
    TOKEN_KEYWORD_THIS = 19,
    TOKEN_KEYWORD_PARENT = 20
};

struct Token {
    int type = TOKEN_ERROR;
    std::string text;
    const char *begin = nullptr, *end = nullptr; // in the scanner's copy of the line
};

// Cuts a message line into tokens, white space included. At each place the longest token counts, and among
// equals the first kind of the list above: "12" is an identifier, "-12" an integer, "1.5" a float.
class Scanner {
public:
    Scanner() { setInput(""); }
    Scanner(const Scanner&) = delete;
    Scanner& operator=(const Scanner&) = delete;
    virtual ~Scanner() = default;

    void setInput(const char* text);
    const std::string& getInput() const { return m_input; }
    // Text that is no token comes as TOKEN_ERROR, together with the token behind it.
    Token nextToken();

    static bool matchesToken(int type, const char* text); // the whole of it
    static const char* getTokenName(int type);            // "TOKEN_COMMA"

private:
    std::string m_input;
    const char* m_at;
};
