#pragma once

#include "gi/net/tests/Loopback.h"
#include "lighting/exchange/Messages.h"

#include <gtest/gtest.h>

namespace GI {

// Announces a level as an editor does, to a server in the test's own thread.
template <class Server>
void submitLevel(Server& server, unsigned port, const std::string& file, const std::string& document) {
    N_DatagramService editor;
    const unsigned connection = editor.connect("127.0.0.1", port);
    EXPECT_TRUE(eventually([&] {
        server.poll();
        return editor.isConnected(connection);
    }));
    editor.send(messageOf(SentLevel{file, "DESIGN\t1", document}), connection);
}

} // namespace GI
