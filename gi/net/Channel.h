#pragma once

#include "gi/net/Address.h"
#include "gi/net/Block.h"
#include "gi/net/Network.h"

namespace GI {

// One TCP connection. What its bytes mean is up to the class that derives from it.
class N_Channel : public N_Endpoint {
public:
    // Resolves and connects in the background, from the first notice on.
    N_Channel(N_Network& network, N_Address address, unsigned port, std::chrono::milliseconds resolveLimit);
    N_Channel(N_Network& network, N_Descriptor socket, const sockaddr_in& peer);

    const N_Address& getAddress() const { return m_address; }
    unsigned getPort() const { return m_port; }

    // For the owner, who holds the lock.
    bool isConnected() const { return m_connected && !m_released; }
    bool isLost() const { return m_lost; }
    void send(N_Block block);
    // The owner lets go of the channel. What it has sent still leaves.
    void release();

protected:
    // Reads once from the socket. False when nothing will follow. On the network thread, without the lock.
    virtual bool read(int socket) = 0;
    // The connection has ended otherwise than by release. On the network thread, with the lock held.
    virtual void onLost() {}

    // Counts what the owner has not taken yet, with the lock held. The peer has to wait when it is too much.
    void addUnread(std::size_t size);
    void removeUnread(std::size_t size);

    bool isReleased() const { return m_released; }

private:
    enum Phase { New, Resolving, Connecting, Serving, Leaving };

    void attend() override;
    void handle(std::uint32_t events) override;
    void expire() override;
    // Until the peer has closed its side too. It would lose the end of what was sent if it still said
    // something to a closed connection.
    bool isSending() const override { return m_phase == Leaving; }

    void resolve();
    void connectSocket();
    void startServing();
    bool lookForWork();
    bool write();
    bool discard();
    void lose();
    void watchSocket();

    const N_Address m_address;
    const unsigned m_port;

    // Under the lock.
    bool m_connected = false;
    bool m_lost = false;
    bool m_released = false;
    bool m_paused = false;
    std::size_t m_unread = 0;
    std::vector<N_Block> m_outbox;

    // The network thread's own.
    Phase m_phase = New;
    N_Descriptor m_socket;
    std::chrono::milliseconds m_resolveLimit = {};
    bool m_reading = true;
    bool m_writing = false;
    // The blocks in work, the first that has not left whole, and how much of it has.
    std::vector<N_Block> m_blocks;
    std::size_t m_next = 0;
    std::size_t m_sent = 0;
};

} // namespace GI
