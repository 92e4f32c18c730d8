#pragma once

#include "gi/net/Address.h"
#include "gi/net/Block.h"
#include "gi/net/Network.h"
#include "gi/net/Reading.h"

namespace GI {

// One TCP connection. What its bytes mean is up to the class that derives from it.
class N_Channel : public N_Endpoint {
public:
    // Resolves and connects in the background, from the first notice on.
    N_Channel(N_Network& network, N_Address address, unsigned port, std::chrono::milliseconds resolveLimit);
    N_Channel(N_Network& network, N_Descriptor socket, const sockaddr_in& peer);

    const N_Address& getAddress() const { return m_address; }
    unsigned getPort() const { return m_port; }

    // To be set before the first notice. When more than this waits for the peer, the next block drops it.
    void setUnsentLimit(std::size_t limit) { m_unsentLimit = limit; }

    // For the owner, who holds the lock.
    bool isConnected() const { return isSendable() && !m_ended; }
    // Also true for a peer that has closed its own side: it may wait for an answer.
    bool isSendable() const { return m_open && !m_released; }
    // Nothing more will come: the peer has closed its side, or the connection is lost.
    bool hasEnded() const { return m_ended; }
    void send(N_Block block);
    // The owner lets go of the channel. What it has sent still leaves.
    void release();

protected:
    // Reads once from the socket. On the network thread, without the lock.
    virtual N_Reading read(int socket) = 0;
    // What was read so far will not be completed. On the network thread, without the lock.
    virtual void forgetUnfinished() {}
    // hasEnded has become true, and not by release. On the network thread, with the lock held.
    virtual void onEnded() {}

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
    bool receive();
    bool write();
    void lose();
    void end();
    void watchSocket();

    const N_Address m_address;
    const unsigned m_port;

    std::size_t m_unsentLimit = 0;
    std::atomic<std::size_t> m_unsent = 0;

    // Under the lock.
    bool m_open = false; // cleared by the owner to have the connection dropped
    bool m_ended = false;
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
    bool m_dropped = false;
    bool m_peerFinished = false; // has closed its side
    bool m_peerGone = false;     // takes nothing more, but what it has sent may still wait here
    // The blocks in work, the first that has not left whole, and how much of it has.
    std::vector<N_Block> m_blocks;
    std::size_t m_next = 0;
    std::size_t m_sent = 0;
};

} // namespace GI
