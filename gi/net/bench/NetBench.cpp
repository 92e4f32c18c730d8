// The network layer beside ZeroMQ. The peers run in a process of their own, as they would on other machines:
// they keep a number of messages in flight, and the measured server answers each one. On a busy machine, take
// the best of each side from
//   gi_net_bench --benchmark_repetitions=10 --benchmark_enable_random_interleaving=true

#include "gi/net/DatagramService.h"
#include "gi/net/Listener.h"
#include "gi/net/NetException.h"

#include <benchmark/benchmark.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zmq.h>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <functional>
#include <string>
#include <system_error>
#include <thread>
#include <vector>

namespace {

struct Load {
    unsigned connections;
    unsigned inFlight; // for each connection
    std::size_t size;
};

constexpr Load Small = {200, 10, 64};
constexpr Load Scenes = {1, 2, 100'000'000};

// A child process that ends with the object.
class Peers {
public:
    explicit Peers(const std::function<void()>& work) : m_process(::fork()) {
        if (m_process < 0) throw std::system_error(errno, std::generic_category(), "fork");
        if (m_process) return;
        try {
            work();
        } catch (const GI::N_NetException*) { // the server has ended
        }
        ::_exit(0);
    }
    ~Peers() {
        ::kill(m_process, SIGKILL);
        ::waitpid(m_process, nullptr, 0);
    }

private:
    pid_t m_process;
};

std::string hostOfConnection(unsigned i) { return "127.0.0." + std::to_string(i + 1); }

void finish(benchmark::State& state, const Load& load) {
    state.SetItemsProcessed(state.iterations());
    state.SetBytesProcessed(state.iterations() * std::int64_t(load.size));
}

std::unique_ptr<GI::N_Message> next(GI::N_DatagramService& service) {
    for (;;) {
        if (auto message = service.receive()) return message;
        std::this_thread::sleep_for(std::chrono::microseconds(20));
    }
}

void runPeers(const Load& load, unsigned port) {
    std::string payload(load.size, 'x');
    GI::N_DatagramService service;
    std::vector<unsigned> connections;
    for (unsigned i = 0; i < load.connections; ++i) {
        unsigned connection = 0;
        while (!service.isConnected(connection)) {
            service.takeDisconnection(); // the server may not listen yet
            connection = service.connect(hostOfConnection(i), port);
            std::this_thread::yield();
        }
        connections.push_back(connection);
    }
    for (unsigned i = 0; i < load.inFlight; ++i) {
        for (unsigned connection : connections)
            service.send(GI::N_Message(1, payload.data(), payload.size()), connection);
    }
    for (;;) {
        unsigned connection = next(service)->getConnection();
        service.send(GI::N_Message(1, payload.data(), payload.size()), connection);
    }
}

void messages(benchmark::State& state, const Load& load) {
    unsigned port = GI::N_Listener(0).getPort();
    Peers peers([&] { runPeers(load, port); });
    GI::N_DatagramService service(port);
    char answer[64] = {};
    auto serve = [&] {
        auto message = next(service);
        service.send(GI::N_Message(2, answer, sizeof answer), message->getConnection());
    };
    for (unsigned i = 0; i < load.connections * load.inFlight; ++i) serve(); // until everyone is connected
    for (auto _ : state) serve();
    finish(state, load);
}

void runZeroMQPeers(const Load& load, unsigned port) {
    std::string payload(load.size, 'x');
    void* context = zmq_ctx_new();
    void* socket = zmq_socket(context, ZMQ_DEALER);
    for (unsigned i = 0; i < load.connections; ++i) {
        zmq_connect(socket, ("tcp://" + hostOfConnection(i) + ":" + std::to_string(port)).c_str());
    }
    for (unsigned i = 0; i < load.inFlight * load.connections; ++i)
        zmq_send(socket, payload.data(), payload.size(), 0);
    for (;;) {
        zmq_msg_t message;
        zmq_msg_init(&message);
        zmq_msg_recv(&message, socket, 0);
        zmq_msg_close(&message);
        zmq_send(socket, payload.data(), payload.size(), 0);
    }
}

void zeroMQ(benchmark::State& state, const Load& load) {
    unsigned port = GI::N_Listener(0).getPort();
    Peers peers([&] { runZeroMQPeers(load, port); });
    void* context = zmq_ctx_new();
    void* socket = zmq_socket(context, ZMQ_ROUTER);
    zmq_bind(socket, ("tcp://*:" + std::to_string(port)).c_str());
    char answer[64] = {};
    auto serve = [&] {
        zmq_msg_t sender, message;
        zmq_msg_init(&sender);
        zmq_msg_init(&message);
        zmq_msg_recv(&sender, socket, 0);
        zmq_msg_recv(&message, socket, 0);
        zmq_msg_send(&sender, socket, ZMQ_SNDMORE);
        zmq_send(socket, answer, sizeof answer, 0);
        zmq_msg_close(&message);
    };
    for (unsigned i = 0; i < load.connections * load.inFlight; ++i) serve();
    for (auto _ : state) serve();
    finish(state, load);
    int linger = 0;
    zmq_setsockopt(socket, ZMQ_LINGER, &linger, sizeof linger);
    zmq_close(socket);
    zmq_ctx_term(context);
}

BENCHMARK_CAPTURE(messages, small, Small)->UseRealTime();
BENCHMARK_CAPTURE(zeroMQ, small, Small)->UseRealTime();
BENCHMARK_CAPTURE(messages, scenes, Scenes)->UseRealTime();
BENCHMARK_CAPTURE(zeroMQ, scenes, Scenes)->UseRealTime();

} // namespace
