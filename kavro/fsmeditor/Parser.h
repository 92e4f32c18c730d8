#pragma once

#include "kavro/fsmeditor/Scanner.h"

#include <initializer_list>
#include <stdexcept>

// Knows what the names of a message line mean. The parser asks it while it reads the line. Columns count
// characters from the start of the line.
class SemanticAnalyzer {
public:
    virtual ~SemanticAnalyzer() = default;

    // Every token that was read and, with a message, the one at which a line has failed.
    virtual void reportToken(const Token& token, int start, int end, const char* message) = 0;
    // A token of a path. What may still become right is incomplete.
    virtual bool checkPathToken(const Token& token, int start, int end, bool& incomplete) = 0;
    virtual void setReceiverText(const std::string& text) = 0;
    virtual bool checkMessageName(const std::string& name, int start, int end, bool& incomplete) = 0;
    virtual void beginArgument(const Token& token, int start, int end) = 0;
    virtual bool checkArgument(const Token& value, const std::string& text, int* context) = 0;
    virtual void beginLine() = 0;
    virtual int getArgumentCount() = 0;     // that the message takes; below 0 when nobody knows
    virtual const char* getErrorText() = 0; // why checkPathToken has refused, or null
};

// The line is written wrongly.
class SyntaxErrorException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// The line is written well, but a name or value in it is wrong.
class InvalidValueException : public SyntaxErrorException {
public:
    InvalidValueException(const std::string& message, const Token& token)
        : SyntaxErrorException(message), token(token) {}
    Token token;
};

// Reads a line that sends a message, such as `parent::door_2->Open( 1, "fast" );`, a comment, or nothing.
class Parser {
public:
    virtual ~Parser() = default;

    void setAnalyzer(SemanticAnalyzer* analyzer) { m_analyzer = analyzer; }
    // The analyzer hears of what is wrong. The context goes to its checkArgument.
    bool parse(const char* line, int* context);

private:
    int column(const char* place) const { return static_cast<int>(place - m_scanner.getInput().c_str()); }
    bool isAt(std::initializer_list<int> types) const;
    bool isAtEnd() const { return isAt({TOKEN_EOL, TOKEN_EOT}); }
    std::string textSince(const Token& first) const { return {first.begin, m_previous.end}; }

    void consume(bool skipBlanks = false, bool check = false);
    void expect(int type, bool skipBlanks = false, bool check = false);
    void checkPathToken();
    [[noreturn]] void fail(const char* production) const;

    void parseLine();
    void parseReceiver();
    void parsePath();
    void parseName(); // of an entity
    void parseMessageName();
    void parseArguments();
    void parseArgument();

    SemanticAnalyzer* m_analyzer = nullptr;
    Scanner m_scanner;
    Token m_current, m_previous;
    std::string m_messageName;
    int* m_context = nullptr;
};
