// One stream of mixed values, as level files hold them, against a plain copy of its bytes and against
// MessagePack with the same values. MessagePack reads through its visitor, which builds no objects.

#include "bedrock/MemoryFile.h"

#include <benchmark/benchmark.h>

#include <msgpack.hpp>
#include <random>

namespace {

// Both writers emit these seven values in this order, and both readers take them back in it.
// Visitor tells the three integers apart by their place alone, so a change of order or number has
// to reach writeStream(), readStream(), writePack(), Visitor and ValuesPerVertex together.
struct Vertex {
    int index, flags;
    unsigned color;
    float weight;
    double height;
    R_String name;
    M_Vector3 position;
};
// The writers step through vertices() by VerticesPerChunk and do not check for a short last chunk,
// so its size must stay a multiple: 600000 / 20 makes 30000 chunks.
constexpr int VerticesPerChunk = 20, ValuesPerVertex = 7;

const std::vector<Vertex>& vertices() {
    static const std::vector<Vertex> made = [] {
        std::mt19937 random(1);
        std::vector<Vertex> all(600000);
        for (Vertex& vertex : all) {
            // As many integers of one byte as of two, three and four.
            vertex.index = static_cast<int>(random()) >> random() % 4 * 8;
            vertex.flags = random() % 100;
            // % and * bind before >>, so the shift is 0, 8, 16 or 24 bits.
            vertex.color = random() >> random() % 4 * 8;
            vertex.weight = random() % 1000 + 0.5f;
            vertex.height = random() + 0.25;
            vertex.name.assign(random() % 12, 'n');
            vertex.position = {vertex.weight, 1, vertex.weight * 2};
        }
        return all;
    }();
    return made;
}

// The sum keeps every value read from being optimised away, and shows that both read the same.
double sum(const Vertex& v) {
    // The cast makes each addition one of doubles. In int and unsigned, an index of -1 with flags
    // and color of 0 would wrap to 4294967295.
    return double(v.index) + v.flags + v.color + v.weight + v.height + v.name.size() + v.position.z;
}
double expectedSum() {
    double total = 0;
    // Adds up whole vertices in their order, as both readers do, so that even a rounded total
    // comes out the same and check() may compare exactly.
    for (const Vertex& vertex : vertices()) total += sum(vertex);
    return total;
}

// One outer chunk holds the 30000 inner ones. Each inner chunk is closed before the next is made,
// so they follow one another inside the outer one, as readStream() walks them.
void writeStream(R_MemoryFile& file) {
    const std::vector<Vertex>& all = vertices();
    file.createChunk(0, 1);
    for (std::size_t i = 0; i < all.size(); i += VerticesPerChunk) {
        file.createChunk(1, 1);
        for (std::size_t j = i; j < i + VerticesPerChunk; ++j)
            file << all[j].index << all[j].flags << all[j].color << all[j].weight << all[j].height
                 << all[j].name << all[j].position;
        file.closeChunk();
    }
    file.closeChunk();
}

double readStream(R_MemoryFile& file) {
    double total = 0;
    R_MemoryFile::Chunk mesh = file.openChunk(0), chunk;
    Vertex v;
    for (mesh.peekChunk(chunk); chunk.isValid(); mesh.peekChunk(chunk)) {
        R_MemoryFile& content = chunk.getMemoryFile();
        // Nothing here counts to 20: the chunk is done when no bytes remain. That works only while
        // each value is read in the type and order in which writeStream() wrote it.
        while (content.getRemaining()) {
            content >> v.index >> v.flags >> v.color >> v.weight >> v.height >> v.name >> v.position;
            total += sum(v);
        }
        // Moves mesh on, so that the next peekChunk() finds the chunk behind this one.
        mesh.skipChunk();
    }
    return total;
}

// A record is an array here too. Vectors go as binary data, the fastest form that the format has for them.
void writePack(msgpack::sbuffer& buffer) {
    msgpack::packer<msgpack::sbuffer> packer(buffer);
    const std::vector<Vertex>& all = vertices();
    // A MessagePack array tells its length before its elements: 30000 records here, and 20 * 7 =
    // 140 values in each. The vertices get no arrays of their own, so Visitor has to find their
    // borders itself.
    packer.pack_array(all.size() / VerticesPerChunk);
    for (std::size_t i = 0; i < all.size(); i += VerticesPerChunk) {
        packer.pack_array(VerticesPerChunk * ValuesPerVertex);
        for (std::size_t j = i; j < i + VerticesPerChunk; ++j) {
            packer.pack_int32(all[j].index).pack_int32(all[j].flags).pack_uint32(all[j].color);
            packer.pack_float(all[j].weight).pack_double(all[j].height);
            packer.pack_str(all[j].name.size()).pack_str_body(all[j].name.data(), all[j].name.size());
            packer.pack_bin(sizeof(M_Vector3))
                .pack_bin_body(reinterpret_cast<const char*>(&all[j].position), sizeof(M_Vector3));
        }
    }
}

// Takes the values of a record in turn.
struct Visitor : msgpack::null_visitor {
    Vertex vertex;
    // Number of values taken for the current vertex. Integers go by it: 0 is index, 1 is flags,
    // anything later is color. The position comes last and sets it back to 0.
    int field = 0;
    double total = 0;

    bool visit_positive_integer(std::uint64_t value) {
        if (field == 0)
            vertex.index = static_cast<int>(value);
        else if (field == 1)
            vertex.flags = static_cast<int>(value);
        else
            vertex.color = static_cast<unsigned>(value);
        // At least 1 after the increment, so it converts to true, which tells the parser to go on.
        return ++field;
    }
    // A negative value survives the way through unsigned: -1 becomes 2^64 - 1, and the cast to int
    // makes it -1 again.
    bool visit_negative_integer(std::int64_t value) { return visit_positive_integer(value); }
    bool visit_float32(float value) { return vertex.weight = value, ++field; }
    bool visit_float64(double value) { return vertex.height = value, ++field; }
    bool visit_str(const char* text, std::uint32_t size) { return vertex.name.assign(text, size), ++field; }
    bool visit_bin(const char* data, std::uint32_t size) {
        // False stops the parser. The total then lacks vertices, and check() reports the
        // difference.
        if (size != sizeof(M_Vector3)) return false;
        std::memcpy(&vertex.position, data, size);
        total += sum(vertex);
        field = 0;
        return true;
    }
};

double readPack(const msgpack::sbuffer& buffer) {
    Visitor visitor;
    msgpack::parse(buffer.data(), buffer.size(), visitor);
    return visitor.total;
}

void count(benchmark::State& state, std::size_t bytes) {
    // One pass handles 600000 * 7 = 4.2 million values. The number of passes is known only after
    // the loop, so count() is called behind it.
    state.SetItemsProcessed(state.iterations() * vertices().size() * ValuesPerVertex);
    state.SetBytesProcessed(state.iterations() * bytes);
}
void check(benchmark::State& state, double found) {
    if (found != expectedSum()) state.SkipWithError("read something else than was written");
}

void WriteMemoryFile(benchmark::State& state) {
    std::size_t size = 0;
    for (auto _ : state) {
        // A new file for each pass, so the time includes its growth. WriteMessagePack likewise
        // starts a new buffer each time.
        R_MemoryFile file(8192);
        writeStream(file);
        benchmark::DoNotOptimize(file.getAddress());
        size = file.getSize();
    }
    count(state, size);
}
void WriteMessagePack(benchmark::State& state) {
    std::size_t size = 0;
    for (auto _ : state) {
        msgpack::sbuffer buffer(8192);
        writePack(buffer);
        benchmark::DoNotOptimize(buffer.data());
        size = buffer.size();
    }
    count(state, size);
}
BENCHMARK(WriteMemoryFile)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteMessagePack)->Unit(benchmark::kMillisecond);

void ReadMemoryFile(benchmark::State& state) {
    R_MemoryFile file(8192);
    writeStream(file);
    double found = 0;
    for (auto _ : state) {
        // Needed before each pass, the first one after writing included, so that readStream()
        // starts at the outer chunk again.
        file.toRead();
        found = readStream(file);
    }
    check(state, found);
    count(state, file.getSize());
}
BENCHMARK(ReadMemoryFile)->Unit(benchmark::kMillisecond);

void ReadMessagePack(benchmark::State& state) {
    msgpack::sbuffer buffer;
    writePack(buffer);
    double found = 0;
    for (auto _ : state) found = readPack(buffer);
    check(state, found);
    count(state, buffer.size());
}
BENCHMARK(ReadMessagePack)->Unit(benchmark::kMillisecond);

void PlainCopy(benchmark::State& state) {
    R_MemoryFile file(8192);
    writeStream(file);
    // Allocated and filled with zeros before the loop, so that the passes time the copying alone.
    std::vector<std::uint8_t> copy(file.getSize());
    for (auto _ : state) {
        std::memcpy(copy.data(), file.getAddress(), copy.size());
        benchmark::ClobberMemory();
    }
    count(state, copy.size());
}
BENCHMARK(PlainCopy)->Unit(benchmark::kMillisecond);

} // namespace
