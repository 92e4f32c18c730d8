#pragma once

#include <netinet/in.h>

#include <memory>
#include <string>

// The IPv4 address behind a host's name. Copies share one look-up.
class N_Address {
public:
    // Takes a dotted address at once; any other name is looked up in the background.
    explicit N_Address(std::string host);
    explicit N_Address(in_addr ip);

    const std::string& getHost() const { return m_host; }
    bool isResolved() const;

    // These throw N_NetException_IPNotResolved while there is no address.
    in_addr getIP() const;
    std::string getText() const;

    // A descriptor that becomes readable when the look-up has ended, -1 for a dotted address.
    int getEvent() const;

private:
    struct Lookup;

    std::string m_host;
    std::shared_ptr<Lookup> m_lookup;
};
