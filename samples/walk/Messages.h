#pragma once

#include "runtime/zonert/Level.h"
#include "runtime/zonert/LevelDynamicMesh.h"
#include "runtime/zonert/LevelFSM.h"
#include "runtime/zonert/LevelMessages.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

// What happens in a level: its state machines send each other messages, and these move its meshes. It knows
// where everything stands, but not how that looks or what it runs into.
class Messages {
public:
    explicit Messages(const X_Level& level);
    Messages(const Messages&) = delete;
    Messages& operator=(const Messages&) = delete;

    void begin();                                             // before the first frame
    void raise(const X_LevelFSM& machine, const char* event); // one of the game's own, such as "T_Activate"
    void pass(float seconds);                                 // for timers and animations

    M_Matrix4x3 getPlace(const X_LevelFSM& machine) const; // of its owner, in the level
    const X_LevelFSM* find(std::string name) const;        // as messages call it; null when there is none

    void save(R_MemoryFile& file) const;
    // Throws an R_Exception*, and changes nothing, when the level has other states or animations by now.
    void load(R_MemoryFile& file);

private:
    struct Timer {
        X_LevelMessages atStart, atEnd;
        float left = 0;
        bool isRunning = false;
    };
    struct Machine {
        const X_LevelFSM* fsm = nullptr;
        X_LevelMessages startup;
        std::map<R_StringI, X_LevelMessages> send, switchTo, other;
        int state = -1; // its place among the states
        std::vector<Timer> timers;

        const X_LevelDynamicMesh* mesh = nullptr; // that it moves, if it belongs to one
        int animation = -1;                       // that plays, or played last
        float time = 0;
        bool isForward = true, isPlaying = false;
    };

    std::size_t indexOf(const X_LevelFSM& machine) const { return std::size_t(&machine - m_level.getFSM(0)); }

    void run(Machine& machine, const X_LevelMessages& handler, std::optional<int> newState = {});
    void sendAll(Machine& sender, const X_LevelMessages::List& messages);
    void send(Machine& sender, const std::string& message);
    void stopCircle();
    void tell(const std::string& line); // on the console, once for each event
    // These do what a message says; false when the machine does not know what is meant.
    bool receive(Machine& machine, const R_StringI& what, const R_StringI& argument);
    bool animate(Machine& machine, const R_StringI& animation);
    bool useTimer(Machine& machine, const R_StringI& what, const R_StringI& timer);

    void passTimer(Machine& machine, std::size_t index, float seconds);
    void passAnimation(Machine& machine, float seconds);

    const X_Level& m_level;
    std::vector<Machine> m_machines; // in the level's order
    std::map<R_StringI, const X_LevelFSM*> m_byName;
    std::vector<const Machine*>
        m_senders;  // whose messages are being followed, each because of the one before
    int m_sent = 0; // since the first of them began
    std::set<std::string> m_told;
};
