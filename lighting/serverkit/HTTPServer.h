#pragma once

#include "gi/net/Listener.h"

#include <chrono>
#include <fstream>
#include <list>
#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace GI {

// What a browser asks for.
struct HTTPRequest {
    enum Version { HTTP10, HTTP11 };

    Version version = HTTP11;
    std::string uri; // exactly as sent
    bool acceptsHTML = false;
};

// The small web server through which people see what a lighting server does, and give it commands. It serves
// the files beside the program and the pages of its owner, lives in the owner's loop and never waits for a
// browser.
class HTTPServer : private N_Listener {
public:
    static constexpr unsigned StandardPort = 80;
    static constexpr std::size_t RequestLimit = 65536; // with all header lines

    using Parameters = std::map<std::string, std::string>;

    class ContentProvider {
    public:
        // The page under a path, and its type; empty when there is none. Who reads HTML gets "text/xml" as
        // the stylesheet beside the program shows it, which the page names.
        virtual std::string getContent(const std::string& path, const Parameters& parameters,
                                       std::string& contentType) = 0;

    protected:
        ~ContentProvider() = default;
    };

    class CommandInterface {
    public:
        // Does what "cmd" and its parameters say. Returns where the browser goes from here.
        virtual std::string executeCommand(const Parameters& parameters) = 0;

    protected:
        ~CommandInterface() = default;
    };

    // Both outlive the server. Throws an N_NetException when the port is taken.
    HTTPServer(ContentProvider& contentProvider, CommandInterface& commandInterface,
               unsigned port = StandardPort);

    using N_Listener::getPort;

    // Answers what has arrived. True when there was something to do.
    bool poll();

    // The path before the first "?", and the parameters, each of which follows a "?".
    static std::string parseQuery(std::string_view uri, Parameters& parameters);
    static const char* contentTypeFor(const std::string& fileName);
    // For text that comes from elsewhere and goes into a page, XML or HTML. Pages are in Windows-1252.
    static std::string escape(std::string_view text);
    // Asks before a command is executed, which the parameters hold.
    static std::string confirmationPage(const std::string& command, const Parameters& parameters);

private:
    using Clock = std::chrono::steady_clock;

    struct Connection {
        std::unique_ptr<N_Socket> socket;
        Clock::time_point lastActivity;
        std::string received = {}; // the start of a request whose end has not come yet
        bool closing = false;
    };

    bool serve(Connection& connection);
    bool parseRequest(std::string_view block, HTTPRequest& request);
    void handleRequest(Connection& connection, const HTTPRequest& request);
    bool sendFile(Connection& connection, std::string_view name);

    static void sendOK(Connection& connection, const std::string& contentType, std::string_view body);
    static void sendRedirect(Connection& connection, const std::string& location);
    static void sendNotFound(Connection& connection, std::string_view uri);
    static void send(Connection& connection, std::string_view reply);

    void log(std::string_view line);

    std::list<Connection> m_connections;
    ContentProvider& m_contentProvider;
    CommandInterface& m_commandInterface;
    std::chrono::seconds m_idleTimeout{60};
    std::string m_rootDirectory; // of the running program
    std::ofstream m_log;
};

} // namespace GI
