/*
 * Runs a real HTTPServer on this machine and checks its replies and its log. The fixture is also
 * the server's content provider and command interface, and polls it in a second thread, while the
 * tests talk to it through a Peer or get(). A test sets the page before it sends a request, and
 * reads the log last, because log() ends the loop that answers.
 */
#include "lighting/serverkit/HTTPServer.h"

#include "gi/net/tests/Loopback.h"
#include "platform/services/Files.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

using namespace GI;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// A server whose pages tell what it was asked for, in a loop of its own.
class HTTPServerTest : public testing::Test, HTTPServer::ContentProvider, HTTPServer::CommandInterface {
protected:
    HTTPServerTest() {
        platform::changeFolder(m_folder.path().string()); // for the log
        // Port 0 lets the system choose a free one, so a taken port cannot fail the tests.
        m_server.reset(new HTTPServer(*this, *this, 0));
        m_port = m_server->getPort();
        m_loop = std::thread([this] {
            while (!m_stop)
                if (!m_server->poll()) std::this_thread::sleep_for(std::chrono::microseconds(100));
        });
    }
    ~HTTPServerTest() override {
        // The thread uses this object and must be joined before its members go; destroying a
        // joinable std::thread would also end the program.
        stop();
        platform::changeFolder("/");
    }

    std::string log() {
        stop();
        return testkit::readFile(m_folder / "BNC_HTTPLog.txt");
    }
    // The whole reply to one request; HTTP/1.0, so that the server closes the connection behind it.
    std::string get(const std::string& uri, const std::string& header = "") {
        Peer browser(m_port);
        browser.send("GET " + uri + " HTTP/1.0\r\n" + header + "\r\n");
        return browser.receive(~std::size_t(0));
    }

    testkit::TemporaryFolder m_folder;
    unsigned m_port = 0;
    std::string m_page = "page", m_contentType = "text/test";

private:
    std::string getContent(const std::string& path, const HTTPServer::Parameters& parameters,
                           std::string& contentType) override {
        // An empty page has the server look for a file instead, which the file and 404 tests rely
        // on.
        if (path != "/" && path != "/confirm/") return {};
        contentType = m_contentType;
        if (contentType == "text/xml") return m_page;
        std::string content = m_page + " " + path;
        // The map sorts by name, so the order in the request does not show.
        for (const auto& [name, value] : parameters) content += " [" + name + "=" + value + "]";
        return content;
    }
    std::string executeCommand(const HTTPServer::Parameters&) override { return "/"; }

    void stop() {
        // A second call finds nothing to join, so log() and the destructor may both come here.
        m_stop = true;
        if (m_loop.joinable()) m_loop.join();
    }

    std::unique_ptr<HTTPServer> m_server;
    std::atomic<bool> m_stop = false;
    std::thread m_loop;
};

TEST_F(HTTPServerTest, AnswersRequestsHoweverTheyArrive) {
    const std::string reply =
        "HTTP/1.1 200 OK\r\nContent-length: 6\r\nContent-type: text/test\r\nExpires: 0\r\n"
        "Cache-Control: no-cache\r\nServer: BNC\r\n\r\npage /";
    Peer browser(m_port);
    const std::string request = "GET / HTTP/1.1\r\nHost: here\r\n\r\n";
    browser.send(request);
    EXPECT_EQ(browser.receive(reply.size()), reply);
    // An empty line before a request is skipped, and two requests in one send get two replies.
    browser.send("\r\n" + request + request);
    EXPECT_EQ(browser.receive(2 * reply.size()), reply + reply);
    // Single bytes make the server keep an unfinished request between passes.
    for (const char byte : request) browser.send({byte});
    EXPECT_EQ(browser.receive(reply.size()), reply);

    EXPECT_EQ(get("/"), reply);
    m_page.assign(200'000, 'x'); // more than one packet takes
    EXPECT_THAT(get("/"), EndsWith("\r\n\r\n" + m_page + " /"));
}

TEST_F(HTTPServerTest, ReadsParametersAndRunsCommands) {
    // The first id wins, "flag" has no equals sign and is dropped, and "=x" has an empty name,
    // which sorts first.
    EXPECT_THAT(get("/confirm/?cmd=drop?id=3?id=4?flag?=x"),
                EndsWith("page /confirm/ [=x] [cmd=drop] [id=3]"));
    Peer browser(m_port);
    browser.send("GET /?cmd=disconnectall HTTP/1.1\r\n\r\n");
    // Nothing but the end of the connection tells where this reply ends.
    EXPECT_EQ(browser.receive(~std::size_t(0)),
              "HTTP/1.1 302 Found\r\nCache-Control: no-cache\r\nLocation: /\r\nExpires: 0\r\n\r\n\r\n");
    EXPECT_THAT(log(), HasSubstr("GET /?cmd=disconnectall HTTP/1.1\n*** Handled command: disconnectall\n"));
}

TEST_F(HTTPServerTest, ServesOnlyFilesBesideTheProgram) {
    const std::filesystem::path folder = platform::programFolder();
    std::ofstream(folder / "HTTPServerTest.xsl") << "style";
    EXPECT_THAT(get("/HTTPServerTest.xsl"),
                AllOf(HasSubstr("Content-type: text/xsl"), EndsWith("\r\n\r\nstyle")));
    // The type is that of a JPEG although the name ends in .txt, and upper case counts too.
    EXPECT_STREQ(HTTPServer::contentTypeFor("a.JPG.txt"), "image/jpeg");
    EXPECT_STREQ(HTTPServer::contentTypeFor("a.bin"), "application/octet-stream");

    // This way leads back to the file that was just served, so a 404 shows that the path was
    // refused and not that nothing lies there.
    const std::string way = "../" + folder.filename().string() + "/HTTPServerTest.xsl";
    for (const std::string& name :
         {way, "sub\\..\\..\\" + way, std::string("/etc/passwd"), std::string("X:HTTPServerTest.xsl"),
          std::string("."), std::string("nothing")})
        EXPECT_THAT(get("/" + name), StartsWith("HTTP/1.1 404 Not Found\r\n")) << name;
    std::filesystem::remove(folder / "HTTPServerTest.xsl");

    // The reply names the URI with its query and escapes it, and the length counts the escaped
    // text.
    const std::string body = "The URI \"/&lt;b&gt;?x\" is not found.\r\n";
    EXPECT_THAT(get("/<b>?x"),
                AllOf(HasSubstr("Content-length: " + std::to_string(body.size())), EndsWith(body)));
}

TEST_F(HTTPServerTest, ShowsXMLToWhoReadsHTML) {
    const std::string sheet = platform::programPath() + ".xsl";
    m_page =
        "<?xml version=\"1.0\"?><?xml-stylesheet type=\"text/xsl\" href=\"" + sheet + "\"?><a>&lt;b></a>";
    m_contentType = "text/xml";
    const std::string accept = "Host: here\r\nACCEPT: image/png, text/html;q=0.9\r\n";
    const auto isXML = AllOf(HasSubstr("Content-type: text/xml\r\n"), EndsWith("\r\n\r\n" + m_page));
    EXPECT_THAT(get("/", accept), isXML); // there is no stylesheet yet
    // With no templates, XSLT's built-in rules copy just the text of the element, and the html
    // output escapes its angle brackets.
    std::ofstream(sheet)
        << "<xsl:stylesheet version=\"1.0\" xmlns:xsl=\"http://www.w3.org/1999/XSL/Transform\">"
           "<xsl:output method=\"html\"/></xsl:stylesheet>";
    EXPECT_THAT(get("/", accept),
                AllOf(HasSubstr("Content-type: text/html\r\n"), HasSubstr("\r\n\r\n&lt;b&gt;")));
    // Only an Accept header that names text/html asks for HTML; a wildcard does not, nor does a
    // header whose name merely ends alike.
    for (const char* other :
         {"", "Accept: */*\r\n", "Accept: application/xml\r\n", "X-Accept: text/html\r\n"})
        EXPECT_THAT(get("/", other), isXML) << other;
    std::filesystem::remove(sheet);
}

TEST_F(HTTPServerTest, ClosesConnectionsThatSendSomethingElse) {
    // Wrong method, lower case, unknown version, missing parts, an empty line and raw bytes: each
    // ends the connection without a reply.
    for (const char* line :
         {"POST / HTTP/1.1", "get / HTTP/1.1", "GET / HTTP/2.0", "GET /", "GET", "", "\x01\xFF"}) {
        Peer stranger(m_port);
        stranger.send(std::string(line) + "\r\n\r\n");
        EXPECT_EQ(stranger.receive(1), "") << line;
    }
    Peer endless(m_port);
    // One byte over the limit and no line end, so size alone must end it.
    endless.send(std::string(HTTPServer::RequestLimit + 1, 'x'));
    EXPECT_EQ(endless.receive(1), "");
    EXPECT_THAT(get("/"), EndsWith("page /"));
    EXPECT_THAT(log(), HasSubstr("POST / HTTP/1.1\n*** Disregarded unknown HTTP request\n"));
}

} // namespace
