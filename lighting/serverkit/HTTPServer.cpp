/*
 * Serves pages, files and commands over HTTP without blocking on a single browser, as long as poll
 * is called again and again. A pass takes in new connections, gives each one a turn in serve and
 * then drops those marked as closing. serve collects bytes until a request is complete,
 * parseRequest splits it, and handleRequest tries a command, then a file, then the content
 * provider. Replies leave through send in pieces, and the bytes of a following request stay in the
 * connection's buffer for a later pass.
 */
#include "lighting/serverkit/HTTPServer.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Text.h"
#include "platform/webpages/WebPage.h"

#include <algorithm>

namespace GI {

namespace {

constexpr std::string_view LineEnd = "\r\n", RequestEnd = "\r\n\r\n";
// The log begins anew when it has grown to this: pages that reload themselves would fill the disk.
constexpr std::streamoff LogLimit = 16 << 20;

// What may wait for a browser that does not read. A file that is larger is none for this server.
constexpr std::size_t UnsentLimit = 16 << 20;

// The whole file, or nothing.
std::optional<std::string> readWhole(const std::string& name) {
    // The size is checked before the content is read, so a huge file never gets into memory.
    const std::optional<platform::FileInfo> info = platform::fileInfo(name);
    if (!info || info->directory || info->size > UnsentLimit) return {};
    return platform::fileContent(name);
}

} // namespace

// The listener gets the same limit that readWhole applies to files. Opening the log here empties
// the one from the last run.
HTTPServer::HTTPServer(ContentProvider& contentProvider, CommandInterface& commandInterface, unsigned port)
    : N_Listener(port, UnsentLimit), m_contentProvider(contentProvider), m_commandInterface(commandInterface),
      m_rootDirectory(platform::programFolder()), m_log("BNC_HTTPLog.txt", std::ios::binary) {}

bool HTTPServer::poll() {
    bool worked = false;
    while (std::unique_ptr<N_Socket> socket = takeAccepted()) {
        m_connections.push_back({std::move(socket), Clock::now()});
        worked = true;
    }
    // The operator |= does not short-circuit, so the remaining connections get their turn even
    // after one has worked. serve only sets closing; removal waits until the loop is over.
    for (Connection& connection : m_connections) worked |= serve(connection);
    m_connections.remove_if([](const Connection& connection) { return connection.closing; });
    return worked;
}

bool HTTPServer::serve(Connection& connection) {
    // A request may come in several blocks, and several in one. Only one is answered in each pass: pages take
    // time, and whoever asks for thousands at once must not keep the others waiting.
    std::string& received = connection.received;
    // A request left over from an earlier block is answered without asking the socket again.
    std::size_t end = received.find(RequestEnd);
    if (end == received.npos) {
        // Asked first: what a browser sends before it closes still counts.
        const bool connected = connection.socket->isConnected();
        const std::string block = connection.socket->receive();
        if (block.empty()) {
            // A lost connection is given up only once nothing more can be received; a silent one
            // when the idle time has passed.
            connection.closing = !connected || Clock::now() - connection.lastActivity > m_idleTimeout;
            return false;
        }
        // The end may lie across two blocks.
        const std::size_t from = received.size() - std::min(received.size(), RequestEnd.size() - 1);
        // The start of the search was worked out before the block is added. With 100 bytes held it
        // is 97, so an end with three of its four bytes already there is found, without searching
        // the rest again.
        received += block;
        end = received.find(RequestEnd, from);
    }
    connection.lastActivity = Clock::now();

    HTTPRequest request;
    // The text is parsed only when its end has come. A complete request that cannot be parsed
    // closes the connection, and so does an unfinished one that outgrows RequestLimit.
    if (end != received.npos && parseRequest(std::string_view(received).substr(0, end), request)) {
        handleRequest(connection, request);
        received.erase(0, end + RequestEnd.size());
    } else if (end != received.npos || received.size() > RequestLimit) {
        log("*** Disregarded unknown HTTP request");
        connection.closing = true;
    }
    return true;
}

// Logs the lines and takes the first that is not empty as the request line. In "GET /a?x=1
// HTTP/1.1" the blanks are at 3 and 10, which gives the URI "/a?x=1". A further blank within the
// URI would end up in the version's name and make the request fail.
bool HTTPServer::parseRequest(std::string_view block, HTTPRequest& request) {
    std::string_view first;
    while (!block.empty()) {
        // The last line has no line end, as serve cut it off; the limit to the block's size makes
        // up for that.
        const std::size_t end = std::min(block.find(LineEnd), block.size());
        const std::string_view line = block.substr(0, end);
        block.remove_prefix(std::min(end + LineEnd.size(), block.size()));
        if (line.empty()) continue;
        log(line);
        if (first.empty()) first = line;
        request.acceptsHTML |= platform::matchesWildcard("accept:*text/html*", line);
    }
    if (!first.starts_with("GET")) return false;
    const std::size_t uri = first.find(' ');
    const std::size_t version = uri == first.npos ? uri : first.find(' ', uri + 1);
    if (version == first.npos) return false;
    request.uri = first.substr(uri + 1, version - uri - 1);
    const std::string_view name = first.substr(version + 1);
    request.version = name == "HTTP/1.0" ? HTTPRequest::HTTP10 : HTTPRequest::HTTP11;
    return name == "HTTP/1.0" || name == "HTTP/1.1";
}

void HTTPServer::handleRequest(Connection& connection, const HTTPRequest& request) {
    // A client of HTTP/1.0 takes the closing of the connection as the end of the reply, so it gets
    // one reply per connection.
    if (request.version == HTTPRequest::HTTP10) connection.closing = true;
    Parameters parameters;
    const std::string path = parseQuery(request.uri, parameters);
    if (request.uri.starts_with("/?")) {
        // The redirect takes the browser to another address, so that reloading the page it then
        // shows does not repeat the command.
        sendRedirect(connection, m_commandInterface.executeCommand(parameters));
        log("*** Handled command: " + parameters["cmd"]);
        return;
    }
    // Two blanks behind GET give an empty URI, for which substr(1) would throw.
    if (!request.uri.empty() && sendFile(connection, std::string_view(request.uri).substr(1))) return;
    std::string contentType;
    std::string page = m_contentProvider.getContent(path, parameters, contentType);
    // Only clients that accept HTML get the XML converted. If the conversion yields nothing, the
    // XML goes out as it is.
    if (contentType == "text/xml" && request.acceptsHTML) {
        if (std::optional<std::string> shown = platform::makeWebPage(page, m_rootDirectory)) {
            page = std::move(*shown);
            contentType = "text/html";
        }
    }
    // An empty page is the content provider's way to say that it does not know the path.
    if (page.empty())
        sendNotFound(connection, request.uri);
    else
        sendOK(connection, contentType, page);
}

// False means that nothing was sent, so handleRequest can go on to the content provider. This is
// also the way of "/", since readWhole turns directories down.
bool HTTPServer::sendFile(Connection& connection, std::string_view name) {
    if (!platform::staysBelow(name)) return false;
    const std::string fileName = m_rootDirectory + "\\" + std::string(name);
    const std::optional<std::string> bytes = readWhole(fileName);
    if (bytes) sendOK(connection, contentTypeFor(fileName), *bytes);
    return bytes.has_value();
}

// Parameters are separated by question marks, not ampersands: "/a?x=1?y=2" gives the path "/a"
// with x=1 and y=2. Items without an equals sign are left out, and of two with the same name the
// first stays.
std::string HTTPServer::parseQuery(std::string_view uri, Parameters& parameters) {
    parameters.clear();
    const std::size_t pathEnd = std::min(uri.find('?'), uri.size());
    for (std::size_t start = pathEnd, end; start < uri.size(); start = end) {
        end = std::min(uri.find('?', start + 1), uri.size());
        const std::string_view item = uri.substr(start + 1, end - start - 1);
        const std::size_t equals = item.find('=');
        if (equals != item.npos) parameters.emplace(item.substr(0, equals), item.substr(equals + 1));
    }
    return std::string(uri.substr(0, pathEnd));
}

const char* HTTPServer::contentTypeFor(const std::string& fileName) {
    if (platform::matchesWildcard("*.jpg*", fileName)) return "image/jpeg";
    if (platform::matchesWildcard("*.xsl*", fileName)) return "text/xsl";
    return "application/octet-stream";
}

// Works in one pass over the characters, so the ampersands it writes are not escaped again.
// Quotation marks are replaced too because confirmationPage puts the result into an attribute.
std::string HTTPServer::escape(std::string_view text) {
    std::string escaped;
    for (const char c : platform::fromUtf8(platform::readable(text))) { // disks spell names in UTF-8
        switch (c) {
        case '&':
            escaped += "&amp;";
            break;
        case '<':
            escaped += "&lt;";
            break;
        case '>':
            escaped += "&gt;";
            break;
        case '"':
            escaped += "&quot;";
            break;
        // XML has no place for control characters, and a browser would show no page at all.
        default:
            // Without the cast, characters above 0x7F could count as negative and be lost. Tabs
            // and line breaks become question marks as well.
            escaped += static_cast<unsigned char>(c) < ' ' ? '?' : c;
        }
    }
    return escaped;
}

// The link for YES rebuilds the query in the form parseQuery reads, as in "/?a=1?b=2". It begins
// with "/?", so handleRequest takes it as a command.
std::string HTTPServer::confirmationPage(const std::string& command, const Parameters& parameters) {
    std::string target = "/";
    for (const auto& [name, value] : parameters) target += "?" + name + "=" + value;
    return "<html>\r\n<body>\r\n" + command + ": Are you sure?<br>\r\n<a href=\"" + escape(target) +
           "\">YES</a><br>\r\n<a href=\"/\">No</a><br>\r\n</body></html>\r\n";
}

// The length must be that of the body in bytes: it tells the browser where this reply ends while
// the connection stays open for the next.
void HTTPServer::sendOK(Connection& connection, const std::string& contentType, std::string_view body) {
    send(connection, "HTTP/1.1 200 OK\r\nContent-length: " + std::to_string(body.size()) +
                         "\r\nContent-type: " + contentType +
                         "\r\nExpires: 0\r\nCache-Control: no-cache\r\nServer: BNC\r\n\r\n");
    send(connection, body);
}

void HTTPServer::sendRedirect(Connection& connection, const std::string& location) {
    send(connection, "HTTP/1.1 302 Found\r\nCache-Control: no-cache\r\nLocation: " + location +
                         "\r\nExpires: 0\r\n\r\n\r\n");
    connection.closing = true; // the reply does not tell its length: the browser would wait for more
}

void HTTPServer::sendNotFound(Connection& connection, std::string_view uri) {
    // The body is built first because escaping makes the URI longer, and the length has to count
    // the escaped text.
    const std::string body = "The URI \"" + escape(uri) + "\" is not found.\r\n";
    send(connection, "HTTP/1.1 404 Not Found\r\nContent-length: " + std::to_string(body.size()) +
                         "\r\nContent-type: text/html\r\nCache-Control: no-cache\r\nServer: BNC\r\n\r\n" +
                         body);
}

// With a limit of 1000, a reply of 2500 bytes would go out as 1000, 1000 and 500. An empty one
// sends nothing.
void HTTPServer::send(Connection& connection, std::string_view reply) {
    for (; !reply.empty(); reply.remove_prefix(std::min(reply.size(), N_Socket::PacketLimit)))
        connection.socket->send(reply.data(), std::min(reply.size(), N_Socket::PacketLimit));
}

void HTTPServer::log(std::string_view line) {
    if (m_log.is_open() && m_log.tellp() > LogLimit) {
        m_log.close();
        // Opened without the append mode, the file is emptied.
        m_log.open("BNC_HTTPLog.txt", std::ios::binary);
    }
    // Flushing after each line keeps the last requests in the file even if the program ends
    // abruptly.
    m_log << line << '\n' << std::flush;
}

} // namespace GI
