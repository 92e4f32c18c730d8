#pragma once

#include "bedrock/String.h"

#include <map>
#include <string>
#include <vector>

// What is sent when something happens, read from where X_LevelFSM and the animations say that it stands, in
// the level that was read last. LevelFSM.h tells how a message looks.
struct X_LevelMessages {
    using List = std::vector<std::string>;

    List before;                 // while the present state still holds
    std::map<int, List> onState; // then the one of the present state, by its place in X_LevelFSM::getStates()
    List after;                  // when the new state holds

    static List readList(int id);
    static X_LevelMessages readHandler(int id);
    static std::map<R_StringI, X_LevelMessages> readHandlers(int id); // by the name of what happens
};
