/*
 * Checks a message line by recursive descent with one token of lookahead in m_current. parse()
 * loads the scanner and fetches the first token; the other functions follow the order of the line,
 * and consume() passes each token it accepts to the analyzer before it fetches the next. Grammar
 * is decided here, the meaning of names and values by the analyzer, if one is set. Failures travel
 * as exceptions up to parse(), which reports the offending token and returns false.
 */
#include "kavro/fsmeditor/Parser.h"

#include <algorithm>

static std::string describe(const Token& token) {
    return std::string("Token : ") + Scanner::getTokenName(token.type) + " (" + token.text + ")!\n";
}

bool Parser::parse(const char* line, int* context) {
    m_context = context;
    m_scanner.setInput(line);
    m_messageName.clear();
    m_previous = {};
    if (m_analyzer) {
        m_analyzer->beginLine();
        m_analyzer->setReceiverText("");
    }
    try {
        do m_current = m_scanner.nextToken();
        while (isAt({TOKEN_WHITE_SPACE}));
        parseLine();
        return true;
    } catch (const InvalidValueException& error) {
        // This handler must stand before the one for its base class. An incomplete token keeps its
        // type, so that it can be told from a wrong one.
        Token token = error.token;
        if (token.type != TOKEN_INCOMPLETE_TOKEN) token.type = TOKEN_ERROR;
        if (m_analyzer) m_analyzer->reportToken(token, column(token.begin), column(token.end), error.what());
    } catch (const SyntaxErrorException& error) {
        // A line that simply stops is still being typed.
        const char* const message = isAtEnd() ? nullptr : error.what();
        // Must follow isAtEnd(), which looks at the type that is overwritten here.
        m_current.type = TOKEN_ERROR;
        if (m_analyzer)
            m_analyzer->reportToken(m_current, column(m_current.begin), column(m_current.end), message);
    }
    return false;
}

bool Parser::isAt(std::initializer_list<int> types) const {
    return std::find(types.begin(), types.end(), m_current.type) != types.end();
}

void Parser::fail(const char* production) const {
    throw SyntaxErrorException(std::string("Was parsing a ") + production + " but got " +
                               describe(m_current));
}

void Parser::checkPathToken() {
    bool incomplete = false;
    if (m_analyzer->checkPathToken(m_current, column(m_current.begin), column(m_current.end), incomplete))
        return;
    const char* const reason = m_analyzer->getErrorText();
    if (incomplete) {
        // Changed before the throw, so that both the text and the copy in the exception carry the
        // new type.
        m_current.type = TOKEN_INCOMPLETE_TOKEN;
        throw InvalidValueException("Incomplete receiver!! " + describe(m_current), m_current);
    }
    if (reason)
        throw InvalidValueException(
            "Invalid entity reference!! (" + m_current.text + ")! Error : " + reason + "\n", m_current);
    throw InvalidValueException("Invalid receiver!! " + describe(m_current), m_current);
}

void Parser::consume(bool skipBlanks, bool check) {
    if (m_analyzer) {
        // Asked while the token is still current. A refusal throws here, so that the token is
        // reported once, by parse().
        if (check) checkPathToken();
        m_analyzer->reportToken(m_current, column(m_current.begin), column(m_current.end), nullptr);
    }
    m_previous = std::move(m_current);
    // Without skipBlanks a blank becomes the current token and the grammar refuses it, as between
    // `this` and `->`. Skipped blanks are not reported and do not become m_previous, whose end
    // textSince() uses.
    do m_current = m_scanner.nextToken();
    while (skipBlanks && isAt({TOKEN_WHITE_SPACE}));
}

void Parser::expect(int type, bool skipBlanks, bool check) {
    if (!isAt({type}))
        throw SyntaxErrorException(std::string("Was expecting a ") + Scanner::getTokenName(type) +
                                   " but got token " + Scanner::getTokenName(m_current.type) + "(" +
                                   m_current.text + ")!\n");
    consume(skipBlanks, check);
}

void Parser::parseLine() {
    if (isAtEnd()) return consume();
    const char* line = "Comment";
    if (isAt({TOKEN_COMMENT})) {
        consume();
    } else if (isAt({TOKEN_IDENTIFIER, TOKEN_SCOPE_OPERATOR, TOKEN_KEYWORD_THIS, TOKEN_KEYWORD_PARENT})) {
        line = "Message";
        parseReceiver();
        expect(TOKEN_DEREF_OPERATOR, false, true);
        parseMessageName();
        // Blanks may follow either bracket, but may not stand before the opening one or behind the
        // semicolon.
        expect(TOKEN_OPEN_PAREN, true);
        parseArguments();
        expect(TOKEN_CLOSE_PAREN, true);
        expect(TOKEN_SEMICOLON);
    } else {
        fail("Line");
    }
    if (!isAtEnd()) fail(line);
    consume();
}

void Parser::parseReceiver() {
    const Token first = m_current;
    if (isAt({TOKEN_KEYWORD_THIS})) {
        consume(false, true);
    } else if (isAt({TOKEN_KEYWORD_PARENT})) {
        consume(false, true);
        // `parent` may go on with more parents or names, as in `parent::parent::door`, while
        // `this` must be followed by the arrow.
        while (isAt({TOKEN_SCOPE_OPERATOR})) {
            consume(false, true);
            if (!isAt({TOKEN_IDENTIFIER, TOKEN_INTEGER, TOKEN_KEYWORD_PARENT}))
                fail("parseParentOrIdentifierList");
            consume(false, true);
        }
    } else {
        parsePath();
    }
    // Handed over before the arrow is checked, because the analyzer may judge messages by this
    // text. For `parent::door->Open` it is `parent::door`.
    if (m_analyzer) m_analyzer->setReceiverText(textSince(first));
}

void Parser::parsePath() {
    if (!isAt({TOKEN_SCOPE_OPERATOR})) parseName();
    while (isAt({TOKEN_SCOPE_OPERATOR})) {
        consume(false, true);
        parseName();
    }
}

// An entity name may be an integer; for anything else that is wrong the error asks for an
// identifier.
void Parser::parseName() { expect(isAt({TOKEN_INTEGER}) ? TOKEN_INTEGER : TOKEN_IDENTIFIER, false, true); }

void Parser::parseMessageName() {
    const Token name = m_current;
    // Consumed before it is checked, so that the token behind it is known. A refused name is
    // therefore reported twice, the second time as wrong or incomplete.
    expect(TOKEN_IDENTIFIER);
    m_messageName = name.text;
    if (!m_analyzer || isAt({TOKEN_ERROR})) {
        // The name and what stands right behind it are wrong together.
        m_current.begin = name.begin;
        // In `Op?(` the error token `?(` grows to `Op?(`, and expect() then fails on it in
        // parseLine().
        m_current.text = name.text + m_current.text;
        return;
    }
    bool incomplete = false;
    if (m_analyzer->checkMessageName(name.text, column(name.begin), column(name.end), incomplete)) return;
    Token wrong = name;
    if (incomplete) wrong.type = TOKEN_INCOMPLETE_TOKEN;
    throw InvalidValueException(
        (incomplete ? "Incomplete message name!! " : "Invalid message type!! ") + describe(wrong), wrong);
}

void Parser::parseArguments() {
    const int expected = m_analyzer ? m_analyzer->getArgumentCount() : -1;
    int count = 0;
    if (!isAt({TOKEN_CLOSE_PAREN})) {
        parseArgument();
        for (count = 1; isAt({TOKEN_COMMA}) && (expected < 0 || count < expected); ++count) {
            consume(true);
            parseArgument();
        }
    }
    // The loop stops at the expected number, so a surplus comma is left for parseLine() to refuse.
    // "Too many" thus comes up only for a message that takes none: `( 1 )` counts 1 against 0.
    // Where two are expected, `( 1 )` is "Too few". Below 0 any number passes.
    if (expected < 0 || count == expected || !isAt({TOKEN_CLOSE_PAREN})) return;
    throw InvalidValueException(
        std::string(count > expected ? "Too many" : "Too few") + " arguments! Message " + m_messageName +
            " takes " + std::to_string(expected) + " argument" + (expected == 1 ? "" : "s") + "!\n",
        m_current);
}

void Parser::parseArgument() {
    Token value = m_current;
    if (isAt({TOKEN_SCOPE_OPERATOR})) {
        parsePath();
        // A path such as `::hall::door` is judged as one identifier. Its parts have already gone
        // through checkPathToken(), which also makes their completions, so beginArgument() is not
        // called.
        value = {TOKEN_IDENTIFIER, textSince(value), value.begin, m_previous.end};
    } else if (isAt({TOKEN_IDENTIFIER, TOKEN_STRING, TOKEN_INTEGER, TOKEN_FLOAT, TOKEN_HEXNUM})) {
        if (m_analyzer) m_analyzer->beginArgument(value, column(value.begin), column(value.end));
        consume();
    } else {
        fail("parseSingleParameter");
    }
    if (!isAt({TOKEN_WHITE_SPACE, TOKEN_CLOSE_PAREN, TOKEN_COMMA})) return; // it goes on, and is wrong
    if (m_analyzer && !m_analyzer->checkArgument(value, value.text, m_context))
        throw InvalidValueException("Invalid argument value!! " + describe(value), value);
    while (isAt({TOKEN_WHITE_SPACE})) m_current = m_scanner.nextToken();
}
