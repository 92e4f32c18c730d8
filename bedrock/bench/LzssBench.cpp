// Packing against the textbook encoder with its binary trees, and unpacking, on files of this machine.

#include "bedrock/Lzss.h"

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image.h>
#pragma GCC diagnostic pop

#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <memory>

namespace {

using Bytes = std::vector<std::uint8_t>;

// An LZSS encoder over a ring of 4096 bytes. Every position in the window is a node in the search
// tree of its first byte, ordered by the 18 bytes that start there; inserting the current position
// also finds its longest match.
class TreeEncoder {
public:
    Bytes compress(std::span<const std::uint8_t> data) {
        // m_left needs no reset: insert sets both children of a position, and the roots use only
        // their right one.
        m_right.fill(None);
        m_parent.fill(None);
        m_ring.fill(' ');
        Bytes out;
        // Eight unmatched bytes cost nine with their flags, so 6/5 of the input is always enough.
        out.reserve(4096 + data.size() * 6 / 5);

        unsigned oldest = 0, current = Ring - Longest, ahead = 0;
        std::size_t next = 0;
        for (; ahead < Longest && next < data.size(); ++ahead) m_ring[current + ahead] = data[next++];
        // These strings start in the blanks and may run into the data, so that even the first
        // bytes can find a match.
        for (unsigned i = 1; i <= Longest; ++i) insert(current - i);
        insert(current);

        std::uint8_t group[17] = {};
        unsigned used = 1, item = 1;
        while (ahead > 0) {
            // Behind the last input byte the ring holds old bytes, which a match must not cover.
            unsigned length = std::min(m_length, ahead);
            if (length < 3) {
                length = 1;
                group[0] = static_cast<std::uint8_t>(group[0] | item);
                group[used++] = m_ring[current];
            } else {
                group[used++] = static_cast<std::uint8_t>(m_match);
                // Twelve bits of ring position and four of length minus 3, so 3 to 18 fit.
                // Position 0x123 with length 5 gives 0x23, then 0x12.
                group[used++] = static_cast<std::uint8_t>((m_match >> 4 & 0xF0) | (length - 3));
            }
            item <<= 1;
            // Eight items are complete: one flag byte, lowest bit first and set for a plain byte,
            // and at most 16 bytes behind it.
            if (item == 256) {
                out.insert(out.end(), group, group + used);
                group[0] = 0;
                used = item = 1;
            }
            for (; length > 0; --length) {
                // `oldest` lies 18 places ahead of `current`. Once it is out of its tree, no
                // string left in a tree covers the byte that is overwritten next.
                remove(oldest);
                if (next < data.size()) {
                    m_ring[oldest] = data[next++];
                    // The first 17 bytes are repeated behind the ring, so that a string starting
                    // at 4095 can be compared without wrapping.
                    if (oldest < Longest - 1) m_ring[oldest + Ring] = m_ring[oldest];
                } else {
                    --ahead;
                }
                oldest = (oldest + 1) % Ring;
                current = (current + 1) % Ring;
                if (ahead > 0) insert(current);
            }
        }
        if (used > 1) out.insert(out.end(), group, group + used);
        return out;
    }

private:
    static constexpr unsigned Ring = 4096, Longest = 18, None = Ring;

    // Puts the string at a position into its tree and notes the longest match met on the way.
    void insert(unsigned at) {
        const std::uint8_t* key = &m_ring[at];
        unsigned node = Ring + 1 + key[0];
        int order = 1;
        m_left[at] = m_right[at] = None;
        m_length = 0;
        for (;;) {
            unsigned& child = order >= 0 ? m_right[node] : m_left[node];
            if (child == None) {
                child = at;
                m_parent[at] = node;
                return;
            }
            node = child;
            // All strings of a tree share their first byte, so comparing starts at the second.
            unsigned length = 1;
            for (; length < Longest; ++length)
                if ((order = key[length] - m_ring[node + length]) != 0) break;
            if (length > m_length) {
                m_match = node;
                m_length = length;
                if (length == Longest) break;
            }
        }
        // The same eighteen bytes: the newer position takes the older one's place.
        m_parent[at] = m_parent[node];
        m_left[at] = m_left[node];
        m_right[at] = m_right[node];
        // A missing child is None, whose spare slot in m_parent takes the write harmlessly.
        m_parent[m_left[node]] = at;
        m_parent[m_right[node]] = at;
        (m_right[m_parent[node]] == node ? m_right : m_left)[m_parent[node]] = at;
        // Marks the older position as being in no tree, so that its later removal does nothing.
        m_parent[node] = None;
    }

    void remove(unsigned at) {
        if (m_parent[at] == None) return;
        unsigned heir;
        if (m_right[at] == None) {
            heir = m_left[at];
        } else if (m_left[at] == None) {
            heir = m_right[at];
        } else {
            // With two children, the heir is the largest string of the left subtree. If that is
            // not the left child itself, its own left subtree first takes its place. Removing 50
            // with children 30 and 70, where 30 has 40 on its right, puts 40 on top of both.
            heir = m_left[at];
            if (m_right[heir] != None) {
                while (m_right[heir] != None) heir = m_right[heir];
                m_right[m_parent[heir]] = m_left[heir];
                m_parent[m_left[heir]] = m_parent[heir];
                m_left[heir] = m_left[at];
                m_parent[m_left[at]] = heir;
            }
            m_right[heir] = m_right[at];
            m_parent[m_right[at]] = heir;
        }
        m_parent[heir] = m_parent[at];
        (m_right[m_parent[at]] == at ? m_right : m_left)[m_parent[at]] = heir;
        m_parent[at] = None;
    }

    std::array<std::uint8_t, Ring + Longest - 1> m_ring;
    // The roots, one for each first byte, lie behind the positions.
    std::array<unsigned, Ring + 1 + 256> m_left{}, m_right{};
    // One slot more than there are positions, for writes through None.
    std::array<unsigned, Ring + 1> m_parent{};
    unsigned m_match = 0, m_length = 0;
};

// What files below a folder hold, in the order of their names, up to 16 MB.
Bytes collect(const char* folder, const char* extension,
              const std::function<Bytes(const std::string&)>& read) {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(
             folder, std::filesystem::directory_options::skip_permission_denied))
        if (entry.is_regular_file() && entry.path().extension() == extension) names.push_back(entry.path());
    // Directories are listed in no fixed order; sorting gives each run the same data.
    std::sort(names.begin(), names.end());
    constexpr std::size_t Enough = 16'000'000;
    Bytes all;
    for (std::size_t i = 0; i < names.size() && all.size() < Enough; ++i) {
        Bytes content = read(names[i]);
        all.insert(all.end(), content.begin(), content.end());
    }
    all.resize(std::min(all.size(), Enough));
    return all;
}

Bytes readFile(const std::string& name) {
    std::ifstream file(name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Pixels as textures hold them.
Bytes readPicture(const std::string& name) {
    int width, height, channels;
    std::unique_ptr<stbi_uc, void (*)(void*)> pixels(stbi_load(name.c_str(), &width, &height, &channels, 4),
                                                     stbi_image_free);
    if (!pixels) return {};
    // The picture was asked for with four channels, whatever the file has. The cast comes first,
    // so that the product is not computed as int.
    return {pixels.get(), pixels.get() + std::size_t(width) * height * 4};
}

// The values index the corpus and the labels and are the benchmarks' arguments. Mix must stay
// last, as it is joined from those before it.
enum Kind { Text, Programs, Pictures, Mix };
const Bytes& corpus(std::int64_t kind) {
    // Built once, at the first call, which run makes before its timed loop.
    static const std::array<Bytes, 4> all = [] {
        std::array<Bytes, 4> made{collect("/usr/include", ".h", readFile),
                                  collect("/usr/lib", ".so", readFile),
                                  collect("/usr/share", ".png", readPicture),
                                  {}};
        for (int i = Text; i < Mix; ++i) made[Mix].insert(made[Mix].end(), made[i].begin(), made[i].end());
        return made;
    }();
    return all[static_cast<std::size_t>(kind)];
}

void run(benchmark::State& state, const std::function<std::size_t(const Bytes&)>& packedSize) {
    static const char* const names[] = {"text", "programs", "pictures", "mix"};
    const Bytes& data = corpus(state.range(0));
    std::size_t packed = 0;
    for (auto _ : state) packed = packedSize(data);
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * data.size()));
    state.SetLabel(names[state.range(0)]);
    // Packed size per input byte: 0.25 means a quarter is left.
    state.counters["ratio"] = double(packed) / double(data.size());
}

void packWithTrees(benchmark::State& state) {
    // One encoder serves all iterations, since compress resets what it needs, so making it is not
    // timed.
    auto encoder = std::make_unique<TreeEncoder>();
    run(state, [&](const Bytes& data) { return encoder->compress(data).size(); });
}

void pack(benchmark::State& state) {
    run(state, [](const Bytes& data) { return lzss::compressBlock(data).size(); });
}

void unpack(benchmark::State& state) {
    // Packed once, outside the timing. The lambda returns the block's size, so the ratio is again
    // packed to unpacked, and the speed counts unpacked bytes.
    const Bytes block = lzss::compressBlock(corpus(state.range(0)));
    Bytes out(corpus(state.range(0)).size());
    run(state, [&](const Bytes&) {
        if (!lzss::decompressBlock(block, out)) state.SkipWithError("the block does not decode");
        return block.size();
    });
}

BENCHMARK(packWithTrees)->DenseRange(Text, Mix)->Unit(benchmark::kMillisecond);
BENCHMARK(pack)->DenseRange(Text, Mix)->Unit(benchmark::kMillisecond);
BENCHMARK(unpack)->DenseRange(Text, Mix)->Unit(benchmark::kMillisecond);

} // namespace
