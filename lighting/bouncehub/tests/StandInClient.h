/*
 * Plays the client's side of the exchange with a server over a network connection, without
 * computing how light spreads. receive() reports once the connection stands and turns a task into
 * work; answer() splits the cell's light, writes the result file and names it to the server. A
 * task fills work; an answer, a reinit or the end of the connection empties it. answer() and
 * resultName() may only be called while it holds a value.
 */
#pragma once

#include "gi/scene/Lumigraph.h"
#include "gi/scene/Scene.h"
#include "gi/stream/FileBinStream.h"
#include "lighting/bouncehub/CellQueue.h"
#include "lighting/exchange/CellFile.h"
#include "lighting/exchange/Messages.h"
#include "platform/services/Files.h"

#include <optional>
#include <string>
#include <vector>

namespace GI {

// Speaks like a calculation client, but only keeps the books: it puts half of all light that a cell gives off
// or receives into the first texel of its first light map, and sends the other half through the portals. So
// the light maps together end with as much light as all lamps give.
class StandInClient {
public:
    struct Work {
        CellTask task;
        Scene scene;
        std::vector<Lumigraph> arrived; // by portal

        const Cell& cell() const { return scene.cells.begin()->second; }
        double light() const {
            double sum = cellEnergy(cell());
            for (const Lumigraph& lumigraph : arrived) sum += lumigraph.energy();
            return sum;
        }
    };

    // The order of the members matters: m_network has to exist before m_connection is made from
    // it.
    explicit StandInClient(unsigned port, const std::string& name = "standin", std::uint32_t speed = 1000)
        : m_network(std::make_unique<N_DatagramService>()),
          m_connection(m_network->connect("127.0.0.1", port)), m_report{name, speed} {}

    // One look at the network. True when there is a cell to light.
    bool receive() {
        if (!m_network) return false;
        if (!m_reported && m_network->isConnected(m_connection)) {
            send(m_report);
            m_reported = true;
        }
        // Empties the queue, so a later message overrides an earlier one: a reinit after a task
        // leaves no work.
        while (const std::unique_ptr<N_Message> message = m_network->receive()) {
            if (message->getKind() == CELL_TASK) take(*message);
            if (message->getKind() == SERVER_CLIENT_REINIT) work.reset();
            if (message->getKind() == SERVER_CLIENT_KICK) {
                vanish();
                m_sentAway = true;
            }
            // vanish() has destroyed the network, which the loop's condition would use next.
            if (!m_network) return false;
        }
        if (m_network->takeDisconnection() != 0) vanish();
        return work.has_value();
    }

    // Lights the cell and sends the result.
    void answer() {
        const std::size_t portals = work->arrived.size();
        // With 1000 of light and two portals, 500 is passed on, 250 through each. A cell without
        // portals keeps everything and never reaches the division below.
        const double light = work->light(), passedOn = portals == 0 ? 0 : light / 2;
        double kept = light;
        std::vector<std::optional<Lumigraph>> leaving;
        for (const Lumigraph& arrived : work->arrived) {
            const double part = passedOn / double(portals);
            // The entry is made before the light is judged, so that entries stay in the order of
            // the portals. With 200 of light and two portals the part is 50, and both entries stay
            // empty.
            std::optional<Lumigraph>& out = leaving.emplace_back();
            if (part <= 50) continue; // not worth sending: stays here
            out.emplace().build(arrived.settings());
            out->copyFrame(arrived);
            const PortalFrame& frame = arrived.getFrame();
            out->addLight(frame.centre, frame.centre + frame.axes[2],
                          {float(part), float(part), float(part)});
            // Takes off what the lumigraph really holds, not the part meant for it, so that both
            // together still give the cell's light.
            kept -= out->energy();
        }
        Scene& scene = work->scene;
        scene.lightMaps.begin()->second.imagesF[0].pixel(0, 0) = {float(kept), float(kept), float(kept)};
        sendResult(scene, leaving);
    }

    void sendResult(Scene& result, std::vector<std::optional<Lumigraph>>& leaving) {
        const std::string name = resultName();
        OutFileBinStream file(name);
        writeLight(file, result);
        // A portal without light gets its record too, through a null pointer.
        for (std::optional<Lumigraph>& light : leaving) writeLeavingLight(file, light ? &*light : nullptr);
        // The file has to be complete before the message names it to the server.
        if (!file.close()) throw StreamError();
        sendFinished(name);
    }
    void sendFinished(const std::string& fileName) {
        send(CellResult{fileName});
        // From here on resultName() has no task to read, so the name has to be made before.
        work.reset();
    }
    std::string resultName() const { return resultFileName(work->task.share, work->task.dispatch); }
    template <class Content> void send(const Content& content) {
        m_network->send(messageOf(content), m_connection);
    }
    // Final for this object: nothing connects again, receive() returns false from now on, and
    // send() has no network left to use.
    void vanish() {
        work.reset();
        m_network.reset();
    }
    bool isGone() const { return !m_network; }
    bool isSentAway() const { return m_sentAway; }

    std::optional<Work> work;

private:
    void take(const N_Message& message) {
        // A cell that is still unanswered is thrown away here.
        work.emplace().task = contentOf<CellTask>(message);
        const std::string& fileName = work->task.file;
        InFileBinStream file(fileName, true);
        readCell(file, work->scene);
        // One lumigraph follows for each portal of the cell, so the cell has to be read first to
        // know how many.
        work->arrived.resize(work->cell().portalIDs.size());
        for (Lumigraph& lumigraph : work->arrived) file >> lumigraph;
        // Bytes left over mean that the file was not read as it was written. A file that cannot be
        // removed counts as an error too.
        if (file.tell() != file.size() || !platform::removeFile(fileName)) throw StreamError();
    }

    std::unique_ptr<N_DatagramService> m_network;
    unsigned m_connection;
    const ClientReport m_report;
    bool m_reported = false, m_sentAway = false;
};

} // namespace GI
