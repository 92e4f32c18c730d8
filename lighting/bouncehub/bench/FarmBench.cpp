// What the server adds to the work of its clients. Each cell takes a client the same time, which it only
// waits: with twice the clients a level should take half as long.

#include "lighting/bouncehub/CalculationServer.h"
#include "lighting/bouncehub/tests/ChainScene.h"
#include "lighting/bouncehub/tests/StandInClient.h"
#include "lighting/serverkit/tests/ServerInTest.h"

#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <thread>

using namespace GI;

namespace {

constexpr int Cells = 64;
constexpr auto CellTime = std::chrono::milliseconds(200);

// The server tells a lot.
class Silence {
public:
    // Text still buffered belongs to the console, so it is flushed before the descriptor changes
    // its target. The destructor flushes for the opposite reason: what the server has said must go
    // to /dev/null and not appear later.
    Silence() {
        std::fflush(stdout);
        const int nowhere = ::open("/dev/null", O_WRONLY);
        ::dup2(nowhere, STDOUT_FILENO);
        ::close(nowhere);
    }
    ~Silence() {
        std::fflush(stdout);
        ::dup2(m_console, STDOUT_FILENO);
        ::close(m_console);
    }

private:
    // Members are initialised before the constructor's body runs, so this copy still refers to the
    // real console.
    const int m_console = ::dup(STDOUT_FILENO);
};

void lightRooms(benchmark::State& state) {
    const testkit::TemporaryFolder folder;
    Scene scene = chainScene(Cells);
    for (auto& [id, cell] : scene.cells)
        for (Polygon& polygon : cell.polygons) polygon.radiosity = {20, 20, 20};
    const std::string file = folder / "rooms.scene";
    // The stream is a temporary, so the file is closed at the end of this statement, before a
    // server reads it.
    OutFileBinStream(file) << scene;

    std::int64_t cells = 0;
    for (auto _ : state) {
        const Silence silence;
        CalculationServer server;
        CalculationServer::Settings settings = {folder.path().string(), ""};
        std::atomic<bool> ended = false;
        startOnFreePorts(settings, [&] { server.start(settings, [&](const Task&) { ended = true; }); });
        std::atomic<std::int64_t> lit = 0;
        std::vector<std::thread> clients;
        for (std::int64_t i = 0; i < state.range(0); ++i)
            clients.emplace_back([&] {
                StandInClient client(settings.port);
                // Clients run in threads of their own while this one polls the server, hence the
                // atomic flag and counter.
                while (!ended) {
                    if (!client.receive()) {
                        std::this_thread::sleep_for(std::chrono::milliseconds(1));
                        continue;
                    }
                    std::this_thread::sleep_for(CellTime);
                    client.answer();
                    ++lit;
                }
            });
        server.addSceneTask(file);
        while (!ended)
            if (!server.poll()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        // The threads hold references to locals of this iteration, so they must end before it
        // does. Only then is the count in lit final.
        for (std::thread& client : clients) client.join();
        cells += lit;
    }
    // 1 when the clients never had to wait.
    const double busy =
        double(cells) * std::chrono::duration<double>(CellTime).count() / double(state.range(0));
    // As a rate the value is divided by the elapsed real time. With 8 clients and 64 cells lit,
    // each is busy for 64 * 0.2 / 8 = 1.6 s; if the run took 2 s, the efficiency is 0.8.
    state.counters["efficiency"] = benchmark::Counter(busy, benchmark::Counter::kIsRate);
}
BENCHMARK(lightRooms)
    ->RangeMultiplier(2)
    ->Range(1, 8)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(1);

} // namespace
