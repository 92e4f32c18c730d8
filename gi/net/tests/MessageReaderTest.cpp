/*
 * Feeds N_MessageReader through a socket pair and compares the messages that come out. Stream
 * writes a piece to the far end and has the reader read the near end once, on the same thread.
 * Reader and message list live as long as the Stream, so a message may begin in one pass and end
 * in a later one.
 */
#include "gi/net/MessageReader.h"

#include "gi/net/tests/Loopback.h"

#include <fstream>

using namespace GI;

namespace {

// A reader on one end of a connection within the process.
class Stream {
public:
    // Neither end blocks: with a single thread, a read that waited for more bytes would hang the
    // test.
    Stream() {
        int ends[2];
        EXPECT_EQ(::socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends), 0);
        m_near = N_Descriptor(ends[0]);
        m_far = N_Descriptor(ends[1]);
    }
    // Has the reader read once.
    bool pass(const std::string& bytes) {
        // A piece has to fit into the socket's buffer as a whole, or the write comes out short and
        // the check fails.
        EXPECT_EQ(::write(m_far.get(), bytes.data(), bytes.size()), ssize_t(bytes.size()));
        return m_reader.read(m_near.get(), messages) == N_Reading::Open;
    }
    // Lists each message as kind, colon, payload and a space: frame(8, "cellar.lv2") gives
    // "8:cellar.lv2 ".
    std::string text() const {
        std::string text;
        for (const auto& message : messages) {
            text += std::to_string(message->getKind()) + ":" +
                    std::string(message->getPayload(), message->getSize()) + " ";
        }
        return text;
    }

    N_MessageReader::Messages messages;

private:
    N_Descriptor m_near, m_far;
    N_MessageReader m_reader;
};

TEST(MessageReader, FindsTheSameMessagesHoweverTheStreamIsCut) {
    std::string bytes = frame(9, "") + frame(8, "cellar.lv2") + frame(1, "x") + frame(0, "");
    // The four frames take 8, 18, 9 and 8 bytes, 43 in all, so the 42 cuts fall inside lengths,
    // kinds and payloads as well as between messages.
    for (std::size_t cut = 1; cut < bytes.size(); ++cut) {
        Stream stream;
        ASSERT_TRUE(stream.pass(bytes.substr(0, cut)));
        ASSERT_TRUE(stream.pass(bytes.substr(cut)));
        ASSERT_EQ(stream.text(), "9: 8:cellar.lv2 1:x 0: ") << "cut at " << cut;
    }
    Stream single;
    for (char byte : bytes) ASSERT_TRUE(single.pass(std::string(1, byte)));
    EXPECT_EQ(single.text(), "9: 8:cellar.lv2 1:x 0: ");
}

TEST(MessageReader, GrowsALargeMessageAsItArrives) {
    std::string payload(3'000'001, ' ');
    // Neighbouring bytes differ by 30 or 31, so a lost or shifted piece shows.
    for (std::size_t i = 0; i < payload.size(); ++i) payload[i] = char(i * 7919 >> 8);
    std::string bytes = frame(5, payload) + frame(6, "next");
    Stream stream;
    // The 3,000,021 bytes make 61 passes; the last one brings 21 bytes, the final 9 of the large
    // message and the whole of the next.
    for (std::size_t i = 0; i < bytes.size(); i += 50'000) ASSERT_TRUE(stream.pass(bytes.substr(i, 50'000)));
    ASSERT_EQ(stream.messages.size(), 2u);
    EXPECT_TRUE(std::string(stream.messages[0]->getPayload(), stream.messages[0]->getSize()) == payload);
    EXPECT_EQ(stream.messages[1]->getKind(), 6u);
}

// The first number in statm is the size of the address space in pages, counted here as 4096 bytes
// each.
std::size_t addressSpace() {
    std::size_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    return pages * 4096;
}

TEST(MessageReader, TakesNoMemoryForAnAnnouncement) {
    std::size_t before = addressSpace();
    Stream streams[8];
    // Each stream announces 1 GiB and brings a few bytes of it. Reserving the announced size for
    // even one of them would break the limit below.
    for (Stream& stream : streams) ASSERT_TRUE(stream.pass(frame(1u << 30, 1, "a little")));
    EXPECT_LT(addressSpace() - before, std::size_t(1) << 30);
}

TEST(MessageReader, RefusesLengthsThatNoMessageHas) {
    // The length counts the four bytes of the kind, so 0 and 3 are too short; 1 << 30 is still
    // accepted above, one more is not.
    for (std::uint32_t length : {0u, 3u, (1u << 30) + 1, 0xFFFFFFFFu}) {
        Stream stream;
        // The good message ahead of the bad length arrives in the same read and must still be
        // delivered.
        EXPECT_FALSE(stream.pass(frame(2, "before") + frame(length, 1))) << length;
        EXPECT_EQ(stream.text(), "2:before ");
    }
}

} // namespace
