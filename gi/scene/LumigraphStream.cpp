#include "gi/scene/Lumigraph.h"
#include "gi/scene/Records.h"

#include <bit>

namespace GI {

namespace {

constexpr std::uint32_t Version = 5;

// A colour takes four bytes, the exponent of its largest channel and the channels in 255ths of the power of
// two above it, and black takes one.
float powerAbove(std::uint32_t exponent) { return std::bit_cast<float>((exponent + 1) << 23); }

constexpr std::uint32_t LargestExponent = 253; // beyond, the power above is infinite

void writeColour(BinStream& stream, const ColorF& c) {
    const float largest = std::max(c.r, std::max(c.g, c.b));
    const std::uint32_t bits = largest > 0 ? std::bit_cast<std::uint32_t>(largest) : 0;
    const auto exponent = std::uint8_t(std::min(bits >> 23, LargestExponent));
    if (exponent == 0) {
        stream << exponent;
        return;
    }
    const auto channel = [power = powerAbove(exponent)](float value) {
        return std::uint8_t(std::fmin(std::fmax(value / power * 255, 0.0f), 255.0f));
    };
    const std::uint8_t bytes[] = {exponent, channel(c.r), channel(c.g), channel(c.b)};
    stream.write(bytes, 4);
}

ColorF readColour(BinStream& stream) {
    std::uint8_t exponent, bytes[3] = {};
    stream >> exponent;
    if (exponent == 0) return {};
    stream.read(bytes, 3);
    const float scale = powerAbove(std::min<std::uint32_t>(exponent, LargestExponent)) * 0.003921569f;
    return {float(bytes[0]) * scale, float(bytes[1]) * scale, float(bytes[2]) * scale};
}

// An empty lumigraph is 128 bytes long whatever resolution it names, so the stream's length sets no limit.
int readSize(BinStream& stream, std::uint32_t limit) {
    std::uint32_t size;
    stream >> size;
    require(stream, size >= 1 && size <= limit);
    return int(size);
}

double readHead(BinStream& stream) {
    std::uint32_t version;
    double energy;
    stream >> version >> energy;
    // The lighting server keeps its cells in the order of their energy, which takes a number.
    require(stream, version == Version && std::isfinite(energy));
    return energy;
}

} // namespace

void Lumigraph::write(BinStream& stream) {
    if (!m_splats.empty()) flushSplats();
    const LumigraphSettings& s = m_settings;
    require(stream, empty() || !s.noStorage);

    stream << Version << m_energy << 1u << std::uint32_t(empty());
    stream << s.density << s.dirResU << s.dirResV << s.spatialResX << s.spatialResY << s.splatCapacity
           << s.tuning1 << s.tuning2 << std::uint32_t(s.noStorage);
    stream << std::uint32_t(m_frame.constructed);
    stream.writeWords(&m_frame.axes, 1);
    stream.writeWords(&m_frame.centre, 1);
    stream << m_frame.halfExtentU << m_frame.halfExtentV << m_frame.sphereRadius;
    stream << 0u << s.splatCapacity;
    if (!empty()) {
        stream.writeWords(m_cellLuminance.data(), m_cellLuminance.size());
        for (const ColorF& colour : m_radiance) writeColour(stream, colour);
    }
    check(stream);
}

void Lumigraph::read(BinStream& stream) {
    const double energy = readHead(stream);
    std::uint32_t constructed, empty, noStorage, splats, capacity;
    LumigraphSettings s;
    stream >> constructed >> empty >> s.density;
    s.dirResU = readSize(stream, MaxResolution);
    s.dirResV = readSize(stream, MaxResolution);
    s.spatialResX = readSize(stream, MaxResolution);
    s.spatialResY = readSize(stream, MaxResolution);
    require(stream, s.sampleCount() <= MaxSamples);
    s.splatCapacity = readSize(stream, MaxSplats);
    stream >> s.tuning1 >> s.tuning2 >> noStorage;

    PortalFrame frame;
    stream >> constructed;
    frame.constructed = constructed != 0;
    stream.readWords(&frame.axes, 1);
    stream.readWords(&frame.centre, 1);
    stream >> frame.halfExtentU >> frame.halfExtentV >> frame.sphereRadius;
    stream >> splats >> capacity;
    // Splats themselves are never stored: with some missing, light would be lost.
    require(stream, noStorage == 0 && splats == 0);

    clear();
    m_settings = s;
    m_frame = frame;
    if (empty == 0) {
        require(stream, stream.holds(s.cellCount() * 4 + s.sampleCount(), 1));
        makeSamples();
        stream.readWords(m_cellLuminance.data(), m_cellLuminance.size());
        for (ColorF& colour : m_radiance) colour = readColour(stream);
        check(stream);
    }
    m_energy = energy;
}

double Lumigraph::readEnergy(BinStream& stream) { return readHead(stream); }

} // namespace GI
