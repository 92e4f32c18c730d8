#include "gi/net/Socket.h"

#include "gi/net/Channel.h"
#include "gi/net/NetException.h"

#include <sys/socket.h>

#include <cstring>
#include <deque>

using GI::N_Network;

class N_Socket::Channel final : public GI::N_Channel {
public:
    using N_Channel::N_Channel;

    // Under the lock.
    bool isTalking() const { return isConnected() || (!m_received.empty() && !isReleased()); }
    std::string takeBlock() {
        if (m_received.empty()) return {};
        std::string block = std::move(m_received.front());
        m_received.pop_front();
        removeUnread(block.size());
        return block;
    }

private:
    GI::N_Reading read(int socket) override {
        char bytes[PacketLimit];
        ssize_t count = ::recv(socket, bytes, sizeof bytes, 0);
        if (count <= 0) return GI::readingOf(count);
        std::string block(bytes, std::size_t(count));
        std::lock_guard lock(N_Network::mutex);
        addUnread(block.size());
        m_received.push_back(std::move(block));
        return GI::N_Reading::Open;
    }

    std::deque<std::string> m_received;
};

N_Socket::N_Socket(GI::N_Descriptor socket, const sockaddr_in& peer, std::size_t unsentLimit)
    : m_network(N_Network::get()), m_channel(std::make_shared<Channel>(*m_network, std::move(socket), peer)) {
    m_channel->setUnsentLimit(unsentLimit);
    std::lock_guard lock(N_Network::mutex);
    m_network->notice(*m_channel);
}

N_Socket::~N_Socket() { disconnect(); }

const N_Address& N_Socket::getAddress() const { return m_channel->getAddress(); }

unsigned N_Socket::getPort() const { return m_channel->getPort(); }

bool N_Socket::isConnected() const {
    std::lock_guard lock(N_Network::mutex);
    return m_channel->isTalking();
}

void N_Socket::disconnect() {
    std::lock_guard lock(N_Network::mutex);
    m_channel->release();
}

std::string N_Socket::receive() {
    std::lock_guard lock(N_Network::mutex);
    return m_channel->takeBlock();
}

void N_Socket::send(const void* bytes, std::size_t length) {
    if (length > PacketLimit) GI::N_throw<GI::N_NetException_PacketTooBig>(length, PacketLimit);
    if (!length) return;
    GI::N_Block block(length);
    std::memcpy(block.data(), bytes, length);
    std::lock_guard lock(N_Network::mutex);
    if (m_channel->isSendable()) m_channel->send(std::move(block));
}

std::string N_Socket::getDump() const {
    std::string text = "*** N_Socket dump ***\n";
    text += "address: " + getAddress().getText() + "\n";
    text += "port: " + std::to_string(getPort()) + "\n";
    text += "packet limit: " + std::to_string(PacketLimit) + "\n";
    text += isConnected() ? "connected\n" : "not connected\n";
    return text;
}
