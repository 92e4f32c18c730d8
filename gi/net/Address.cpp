/*
 * Turns a host text into an IPv4 address, at once for a dotted one and otherwise on a detached
 * thread. Copies of the address share one Lookup with that thread, which stores the result, sets
 * the flag and then signals the event. The accessors check the flag before they read the address.
 */
#include "gi/net/Address.h"

#include "gi/net/Descriptor.h"
#include "gi/net/NetException.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <sys/eventfd.h>

#include <atomic>
#include <system_error>
#include <thread>

struct N_Address::Lookup {
    in_addr ip = {};
    std::atomic<bool> resolved = false;
    GI::N_Descriptor event;
};

N_Address::N_Address(std::string host) : m_host(std::move(host)), m_lookup(std::make_shared<Lookup>()) {
    if (::inet_aton(m_host.c_str(), &m_lookup->ip)) {
        m_lookup->resolved = true;
        return;
    }
    m_lookup->event = GI::N_Descriptor(::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
    if (!m_lookup->event) GI::N_throw<GI::N_NetException_Unavailable>();

    // The system's resolver can block for minutes and cannot be called off. Its thread owns all it needs,
    // so that nobody ever has to wait for it.
    auto look = [host = m_host, lookup = m_lookup] {
        addrinfo wanted = {};
        wanted.ai_family = AF_INET;
        wanted.ai_socktype = SOCK_STREAM;
        addrinfo* found = nullptr;
        if (::getaddrinfo(host.c_str(), nullptr, &wanted, &found) == 0) {
            lookup->ip = reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr;
            // Set after the address, so that a reader who sees true also sees the address. After a
            // failure it stays false, though the event is signalled all the same.
            lookup->resolved = true;
            ::freeaddrinfo(found);
        }
        ::eventfd_write(lookup->event.get(), 1);
    };
    try {
        std::thread(look).detach();
    } catch (const std::system_error&) {
        GI::N_throw<GI::N_NetException_Unavailable>();
    }
}

static std::string dottedText(in_addr ip) {
    char text[INET_ADDRSTRLEN];
    return ::inet_ntop(AF_INET, &ip, text, sizeof text);
}

// The text parses back as dotted, so this starts no thread.
N_Address::N_Address(in_addr ip) : N_Address(dottedText(ip)) {}

bool N_Address::isResolved() const { return m_lookup->resolved; }

int N_Address::getEvent() const { return m_lookup->event.get(); }

in_addr N_Address::getIP() const {
    if (!isResolved()) GI::N_throw<GI::N_NetException_IPNotResolved>();
    return m_lookup->ip;
}

std::string N_Address::getText() const { return dottedText(getIP()); }
