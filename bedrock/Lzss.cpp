#include "bedrock/Lzss.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <memory>

namespace lzss {
namespace {

constexpr std::size_t Ring = 4096, Shortest = 3, Longest = 18, Start = Ring - Longest, GroupItems = 8;

template <class T> T load(const std::uint8_t* from) {
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

// How many bytes two strings share, at most Longest.
std::size_t commonLength(const std::uint8_t* a, const std::uint8_t* b) {
    if (std::uint64_t difference = load<std::uint64_t>(a) ^ load<std::uint64_t>(b))
        return static_cast<std::size_t>(std::countr_zero(difference)) / 8;
    if (std::uint64_t difference = load<std::uint64_t>(a + 8) ^ load<std::uint64_t>(b + 8))
        return 8 + static_cast<std::size_t>(std::countr_zero(difference)) / 8;
    if (a[16] != b[16]) return 16;
    return a[17] != b[17] ? 17 : 18;
}

struct Match {
    std::size_t length = 0, distance = 0;
};

// Knows every string that began in the last 4096 bytes. Each position is looked up or added once, in order.
//
// A reference costs the same whatever its distance, so for three bytes the latest place is enough; longer
// matches are sought along a chain of the places that share four. Positions are kept in 16 bits: one that
// was overtaken by 65536 may look near again, but its bytes are compared before they are believed.
class MatchFinder {
public:
    explicit MatchFinder(std::span<const std::uint8_t> data)
        : m_end(Longest + data.size()),
          m_text(std::make_unique_for_overwrite<std::uint8_t[]>(m_end + Beyond)) {
        // The ring starts full of spaces; its last eighteen stand for all of them.
        std::memset(m_text.get(), ' ', Longest);
        std::memcpy(&m_text[Longest], data.data(), data.size());
        std::memset(&m_text[m_end], 0, Beyond);
        m_three.fill(Nowhere);
        m_four.fill(Nowhere);
        m_previous.fill(Nowhere);
        for (std::size_t at = 0; at < Longest; ++at) add(at);
    }

    std::size_t begin() const { return Longest; }
    std::size_t end() const { return m_end; }
    std::uint8_t operator[](std::size_t at) const { return m_text[at]; }

    // Adds the string at a position and returns the longest match for it, if that is longer than `floor`.
    Match findAndAdd(std::size_t at, std::size_t floor) {
        const std::uint8_t* text = &m_text[at];
        Match best;

        std::uint16_t& three = m_three[hashThree(text)];
        std::size_t distance = distanceTo(at, three);
        if (floor < Shortest && distance - 1 < Ring && std::memcmp(text, text - distance, Shortest) == 0)
            best = {Shortest, distance};
        three = static_cast<std::uint16_t>(at);

        // A longer match agrees also in the four bytes that end one behind the longest so far.
        std::size_t longest = std::max(floor, Shortest);
        auto tail = load<std::uint32_t>(text + longest - Shortest);
        std::uint16_t& newest = m_four[hashFour(text)];
        std::uint16_t place = newest, link = newest;
        distance = distanceTo(at, place);
        for (std::size_t nearer = 0; distance > nearer && distance <= Ring;) {
            const std::uint8_t* other = text - distance;
            place = m_previous[place % Ring];
            if (load<std::uint32_t>(other + longest - Shortest) == tail) {
                std::size_t length = commonLength(text, other);
                if (length > longest) {
                    best = {length, distance};
                    if (length == Longest) {
                        if (nearer == 0) link = place;
                        break;
                    }
                    longest = length;
                    tail = load<std::uint32_t>(text + longest - Shortest);
                }
            }
            nearer = distance;
            distance = distanceTo(at, place);
        }
        m_previous[at % Ring] = link; // past an equal string, as in add
        newest = static_cast<std::uint16_t>(at);

        best.length = std::min(best.length, m_end - at);
        return best.length > floor && best.length >= Shortest ? best : Match{};
    }

    void add(std::size_t at) {
        const std::uint8_t* text = &m_text[at];
        m_three[hashThree(text)] = static_cast<std::uint16_t>(at);
        std::uint16_t& newest = m_four[hashFour(text)];
        std::size_t distance = distanceTo(at, newest);
        // A string that repeats the newest one takes its place, or runs would grow chains of equals.
        bool repeats = distance - 1 < Ring && commonLength(text, text - distance) == Longest;
        m_previous[at % Ring] = repeats ? m_previous[newest % Ring] : newest;
        newest = static_cast<std::uint16_t>(at);
    }

private:
    static constexpr int HashBits = 15;
    static constexpr std::size_t Beyond = Longest + 8; // comparisons may look past the end
    static constexpr std::uint16_t Nowhere = 0x8000; // out of reach until the text is long enough to have it

    static std::size_t hash(std::uint32_t key) { return key * 2654435761u >> (32 - HashBits); }
    static std::size_t hashThree(const std::uint8_t* text) { return hash(load<std::uint32_t>(text) << 8); }
    static std::size_t hashFour(const std::uint8_t* text) { return hash(load<std::uint32_t>(text)); }
    static std::size_t distanceTo(std::size_t at, std::uint16_t position) {
        return static_cast<std::uint16_t>(at - position);
    }

    std::size_t m_end;
    std::unique_ptr<std::uint8_t[]> m_text;
    std::array<std::uint16_t, 1 << HashBits> m_three, m_four;
    std::array<std::uint16_t, Ring> m_previous;
};

// Copies as much as the longest match takes, rounded up to whole steps: what follows overwrites the excess.
constexpr std::size_t Step = sizeof(std::uint64_t);
void copyLongest(std::uint8_t* to, std::size_t distance) {
    if (distance >= Step) {
        for (std::size_t done = 0; done < Longest; done += Step)
            std::memcpy(to + done, to + done - distance, Step);
        return;
    }
    // A short pattern repeats: fill a step with it and go on by a multiple of its length.
    std::size_t bits = 8 * distance;
    std::uint64_t pattern = load<std::uint64_t>(to - distance) & ((std::uint64_t(1) << bits) - 1);
    for (; bits < 64; bits *= 2) pattern |= pattern << bits;
    for (std::size_t done = 0; done < Longest; done += Step - Step % distance)
        std::memcpy(to + done, &pattern, Step);
}

// Items in groups of eight behind their flag byte.
class ItemWriter {
public:
    explicit ItemWriter(std::vector<std::uint8_t>& out) : m_out(out) {}

    void literal(std::uint8_t byte) {
        beginItem(1);
        m_out.push_back(byte);
    }

    void reference(std::size_t ringPosition, std::size_t length) {
        beginItem(0);
        m_out.push_back(static_cast<std::uint8_t>(ringPosition));
        m_out.push_back(static_cast<std::uint8_t>((ringPosition >> 4 & 0xF0) | (length - Shortest)));
    }

private:
    void beginItem(unsigned flag) {
        if (m_item == GroupItems) {
            m_flags = m_out.size();
            m_out.push_back(0);
            m_item = 0;
        }
        m_out[m_flags] |= static_cast<std::uint8_t>(flag << m_item++);
    }

    std::vector<std::uint8_t>& m_out;
    std::size_t m_flags = 0;
    unsigned m_item = GroupItems;
};

} // namespace

std::vector<std::uint8_t> compressBlock(std::span<const std::uint8_t> data) {
    constexpr std::size_t Limit = std::numeric_limits<std::uint32_t>::max();
    if (data.empty() || data.size() > Limit) return {};

    std::vector<std::uint8_t> block;
    block.reserve(sizeof(BlockHeader) + data.size() + (data.size() + GroupItems - 1) / GroupItems);
    block.resize(sizeof(BlockHeader));
    ItemWriter items(block);

    constexpr std::size_t LongEnough = 8;
    auto text = std::make_unique<MatchFinder>(data);
    Match match = text->findAndAdd(text->begin(), 0);
    for (std::size_t at = text->begin(); at < text->end();) {
        // A literal is worth its price when a longer match begins behind it, which a long match makes
        // unlikely.
        Match next;
        if (match.length < LongEnough) next = text->findAndAdd(at + 1, match.length);
        if (next.length > match.length || match.length == 0) {
            items.literal((*text)[at++]);
            match = next;
            continue;
        }
        items.reference((Start - Longest + at - match.distance) % Ring, match.length);
        std::size_t behind = at + match.length;
        for (at += match.length < LongEnough ? 2 : 1; at < behind; ++at) text->add(at);
        match = text->findAndAdd(at, 0);
    }

    std::size_t payload = block.size() - sizeof(BlockHeader);
    if (payload > Limit) return {};
    BlockHeader header;
    header.size = static_cast<std::uint32_t>(data.size());
    header.payloadSize = static_cast<std::uint32_t>(payload);
    std::memcpy(block.data(), &header, sizeof header);
    return block;
}

std::size_t decode(std::span<const std::uint8_t> stream, std::span<std::uint8_t> out) {
    return Decoder().decode(stream, out);
}

std::optional<std::uint32_t> blockSize(std::span<const std::uint8_t> block) {
    BlockHeader header;
    if (block.size() < sizeof header) return std::nullopt;
    std::memcpy(&header, block.data(), sizeof header);
    if (header.payloadSize > block.size() - sizeof header) return std::nullopt;
    // Two bytes yield eighteen at best: a larger size is a damaged one, and nobody should make room for it.
    if (header.size > std::uint64_t(header.payloadSize) * Longest / 2) return std::nullopt;
    return header.size;
}

bool decompressBlock(std::span<const std::uint8_t> block, std::span<std::uint8_t> out) {
    if (blockSize(block) != out.size()) return false;
    BlockHeader header;
    std::memcpy(&header, block.data(), sizeof header);
    std::span<const std::uint8_t> stream = block.subspan(sizeof header, header.payloadSize);
    Decoder decoder;
    return decoder.decode(stream, out) == out.size() && stream.empty() && !decoder.hasPending();
}

Decoder::Decoder() : m_write(Start) {
    std::fill(m_ring.begin(), m_ring.begin() + Start, std::uint8_t(' '));
    std::fill(m_ring.begin() + Start, m_ring.end(), std::uint8_t(0));
}

// The output serves as its own history; the ring only holds what came before it.
std::size_t Decoder::decode(std::span<const std::uint8_t>& in, std::span<std::uint8_t> out) {
    Output to{out.data(), out.data(), out.data() + out.size()};
    copyMatch(to);
    while (to.next != to.end) {
        if (m_flags == 1) {
            decodeGroups(in, to);
            if (in.empty()) break;
            m_flags = in[0] | 0x100u;
            in = in.subspan(1);
        }
        std::size_t size = m_flags & 1 ? 1 : 2;
        if (in.size() < size) break;
        if (m_flags & 1) {
            *to.next++ = in[0];
        } else {
            beginMatch(in.data(), to);
            copyMatch(to);
        }
        in = in.subspan(size);
        m_flags >>= 1;
    }

    std::size_t written = to.written();
    for (std::size_t i = written - std::min(written, Ring); i < written; ++i)
        m_ring[(m_write + i) % Ring] = to.begin[i];
    m_write = (m_write + written) % Ring;
    return written;
}

// Decodes whole groups, free of checks, as long as neither side can run out within one.
void Decoder::decodeGroups(std::span<const std::uint8_t>& in, Output& to) {
    constexpr std::size_t MostInput = 1 + GroupItems * 2, MostOutput = GroupItems * Longest + Step;
    const std::uint8_t *from = in.data(), *const last = from + in.size();
    while (std::size_t(last - from) >= MostInput && std::size_t(to.end - to.next) >= MostOutput) {
        unsigned flags = *from++ | 0x100u;
        for (; flags != 1; flags >>= 1) {
            if (flags & 1) {
                *to.next++ = *from++;
                continue;
            }
            beginMatch(from, to);
            from += 2;
            if (m_distance > to.written()) {
                copyMatch(to);
                continue;
            }
            copyLongest(to.next, m_distance);
            to.next += m_length;
            m_length = 0;
        }
    }
    in = in.subspan(std::size_t(from - in.data()));
}

void Decoder::beginMatch(const std::uint8_t* item, const Output& to) {
    std::size_t position = item[0] | (item[1] & 0xF0u) << 4;
    m_distance = (m_write + to.written() - position - 1) % Ring + 1;
    m_length = (item[1] & 0x0Fu) + Shortest;
}

// Byte by byte, for a match may repeat what it writes.
void Decoder::copyMatch(Output& to) {
    for (; m_length > 0 && to.next != to.end; --m_length, ++to.next)
        *to.next = m_distance <= to.written() ? *(to.next - m_distance)
                                              : m_ring[(m_write + to.written() - m_distance) % Ring];
}

} // namespace lzss
