#pragma once

#include "gi/scene/Lumigraph.h"
#include "gi/scene/Scene.h"
#include "gi/stream/FileBinStream.h"
#include "gi/stream/MemBinStream.h"
#include "lighting/bouncehub/CellFile.h"
#include "lighting/bouncehub/CellQueue.h"
#include "lighting/bouncehub/Messages.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/Files.h"

#include <cstdio>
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
        std::string share;
        std::uint32_t dispatch = 0;
        Scene scene;
        std::vector<std::uint32_t> lightMapSizes; // id, width and height of each
        std::vector<Lumigraph> arrived;           // by portal

        const Cell& cell() const { return scene.cells.begin()->second; }
        double light() const {
            double sum = cellEnergy(cell());
            for (const Lumigraph& lumigraph : arrived) sum += lumigraph.energy();
            return sum;
        }
    };

    explicit StandInClient(unsigned port, const std::string& name = "standin", std::uint32_t speed = 1000)
        : m_network(std::make_unique<N_DatagramService>()),
          m_connection(m_network->connect("127.0.0.1", port)) {
        m_report << std::string_view(name) << speed;
    }

    // One look at the network. True when there is a cell to light.
    bool receive() {
        if (!m_network) return false;
        if (!m_reported && m_network->isConnected(m_connection)) {
            send(CLIENTREPORTING, m_report);
            m_reported = true;
        }
        while (const std::unique_ptr<N_Message> message = m_network->receive()) {
            if (message->getKind() == CELL_TASK) take(*message);
            if (message->getKind() == SERVER_CLIENT_REINIT) work.reset();
            if (message->getKind() == SERVER_CLIENT_KICK) {
                vanish();
                m_sentAway = true;
            }
            if (!m_network) return false;
        }
        if (m_network->takeDisconnection() != 0) vanish();
        return work.has_value();
    }

    // Lights the cell and sends the result.
    void answer() {
        const Cell& cell = work->cell();
        const double light = work->light(), passedOn = cell.portalIDs.empty() ? 0 : light / 2;
        Scene result;
        for (std::size_t i = 0; i + 2 < work->lightMapSizes.size(); i += 3) {
            Texture& lightMap = result.lightMaps[work->lightMapSizes[i]];
            lightMap.format = Texture::FormatF;
            lightMap.imagesF[0].create(int(work->lightMapSizes[i + 1]), int(work->lightMapSizes[i + 2]));
        }
        double kept = light;
        std::vector<std::optional<Lumigraph>> leaving;
        for (const Lumigraph& arrived : work->arrived) {
            const double part = passedOn / double(cell.portalIDs.size());
            std::optional<Lumigraph>& out = leaving.emplace_back();
            if (part <= 50) continue; // not worth sending: stays here
            out.emplace().build(arrived.settings());
            out->copyFrame(arrived);
            const PortalFrame& frame = arrived.getFrame();
            out->addLight(frame.centre, frame.centre + frame.axes[2],
                          {float(part), float(part), float(part)});
            kept -= out->energy();
        }
        result.lightMaps.begin()->second.imagesF[0].pixel(0, 0) = {float(kept), float(kept), float(kept)};
        sendResult(result, leaving);
    }

    void sendResult(const Scene& result, std::vector<std::optional<Lumigraph>>& leaving) {
        const std::string name = resultFileName();
        OutFileBinStream file(name);
        file << result;
        for (std::optional<Lumigraph>& lumigraph : leaving) {
            file << std::uint32_t(lumigraph.has_value());
            if (lumigraph) file << *lumigraph;
        }
        if (!file.close()) throw StreamError();
        sendFinished(name);
    }
    void sendFinished(const std::string& fileName) {
        OutMemBinStream payload;
        payload << std::string_view(fileName);
        send(CELL_FINISHED, payload);
        work.reset();
    }
    std::string resultFileName() const {
        char number[9];
        std::snprintf(number, sizeof number, "%08X", work->dispatch);
        return unusedNameInShare(work->share, number + std::string("CELLFINISHED"));
    }
    void send(std::uint32_t kind, const OutMemBinStream& payload) {
        m_network->send(N_Message(kind, payload.getData(), payload.getSize()), m_connection);
    }
    void vanish() {
        work.reset();
        m_network.reset();
    }
    bool isGone() const { return !m_network; }
    bool isSentAway() const { return m_sentAway; }

    std::optional<Work> work;

private:
    void take(const N_Message& message) {
        InMemBinStream payload(message.getPayload(), message.getSize(), true);
        std::string fileName;
        work.emplace();
        payload >> work->share >> fileName >> work->dispatch;
        InFileBinStream file(fileName, true);
        file >> work->scene;
        work->lightMapSizes.resize(file.readCount(4));
        for (std::uint32_t& value : work->lightMapSizes) file >> value;
        work->arrived.resize(work->cell().portalIDs.size());
        for (Lumigraph& lumigraph : work->arrived) file >> lumigraph;
        if (file.tell() != file.size() || !platform::removeFile(fileName)) throw StreamError();
    }

    std::unique_ptr<N_DatagramService> m_network;
    unsigned m_connection;
    OutMemBinStream m_report;
    bool m_reported = false, m_sentAway = false;
};

} // namespace GI
