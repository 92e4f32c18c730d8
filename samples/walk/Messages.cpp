/*
 * Runs the state machines of a level by following the messages they send each other. An event, a
 * timer or an animation picks a handler; run sends its lists, send takes each message apart and
 * finds the receiver, and receive acts on it, which may run further handlers before the first one
 * is done. So everything a message causes has happened before the next in its list is sent. The
 * calls nest, and the stack of senders and the count of messages exist to stop them when they go
 * round in a circle. Machines stand in the order of the level's FSMs, which is how indexOf finds
 * them.
 */
#include "Messages.h"

#include "platform/services/Text.h"
#include "runtime/bodysim/SavedValues.h"
#include "runtime/zonert/LevelObjects.h"

#include <algorithm>
#include <cstdio>

// The place of a state; -1 when there is none of that name.
static int findState(const X_LevelFSM& fsm, const R_StringI& name) {
    const auto found = std::ranges::find(fsm.getStates(), name);
    return found == fsm.getStates().end() ? -1 : int(found - fsm.getStates().begin());
}

Messages::Messages(const X_Level& level) : m_level(level), m_machines(std::size_t(level.getFSMCount())) {
    for (int i = 0; i < level.getFSMCount(); ++i) {
        const X_LevelFSM& fsm = *level.getFSM(i);
        Machine& machine = m_machines[std::size_t(i)];
        machine.fsm = &fsm;
        machine.startup = X_LevelMessages::readHandler(fsm.getOnInitMessagesID());
        machine.send = X_LevelMessages::readHandlers(fsm.getSendMessagesID());
        machine.switchTo = X_LevelMessages::readHandlers(fsm.getSwitchMessagesID());
        machine.other = X_LevelMessages::readHandlers(fsm.getOtherMessagesID());
        machine.state = findState(fsm, fsm.getDefaultState());
        for (int t = 0; t < fsm.getTimerCount(); ++t)
            machine.timers.push_back({X_LevelMessages::readHandler(fsm.getTimer(t)->startMessagesID),
                                      X_LevelMessages::readHandler(fsm.getTimer(t)->endMessagesID)});
        // emplace keeps what is there, so of two machines with the same name the first is the one
        // that messages reach.
        m_byName.emplace(fsm.getName(), &fsm);
    }
    // Machines that no mesh claims here keep a null mesh, and animate then finds nothing to play.
    for (int i = 0; i < level.getDynamicMeshCount(); ++i) {
        const X_LevelDynamicMesh& mesh = *level.getDynamicMesh(i);
        m_machines[indexOf(*mesh.getFSM())].mesh = &mesh;
    }
}

void Messages::begin() {
    // Messages are followed at once, so a machine may receive some before its own startup has run.
    // Enemies are activated after all startups.
    for (Machine& machine : m_machines) run(machine, machine.startup);
    for (int i = 0; i < m_level.getEnemyCount(); ++i)
        if (const X_LevelFSM* const enemy = find(m_level.getEnemy(i)->getName())) raise(*enemy, "OnActivate");
}

void Messages::raise(const X_LevelFSM& fsm, const char* event) {
    m_told.clear(); // whoever pulls a lever again wants to see it again
    // An event that the machine has no handler for does nothing and is not reported.
    Machine& machine = m_machines[indexOf(fsm)];
    if (const auto found = machine.other.find(event); found != machine.other.end())
        run(machine, found->second);
}

void Messages::pass(float seconds) {
    // What an earlier machine starts in a later one already loses these seconds in the same pass.
    for (Machine& machine : m_machines) {
        for (std::size_t i = 0; i < machine.timers.size(); ++i) passTimer(machine, i, seconds);
        passAnimation(machine, seconds);
    }
}

// What a moving mesh carries goes along with it, and so do the animations of that.
M_Matrix4x3 Messages::getPlace(const X_LevelFSM& fsm) const {
    const Machine& machine = m_machines[indexOf(fsm)];
    // An animation that has ended keeps its number and time, so the mesh stays where it was left
    // and does not jump back to its first place.
    const M_Matrix4x3 place = machine.animation < 0
                                  ? fsm.getObjectToParent()
                                  : machine.mesh->getAnimation(machine.animation)->getMatrixAt(machine.time);
    const X_LevelFSM* const carrier = fsm.getParentDynamicMeshFSM();
    // The own place comes first and the carrier's after it, and the carrier's may in turn include
    // that of its own carrier.
    return carrier ? place * getPlace(*carrier) : place;
}

// --- sending

// Whoever sets a trigger off is the player here, so that is the activator, too.
const X_LevelFSM* Messages::find(std::string name) const {
    // "Guard.AI" becomes "Guard", which is then looked up as it is and as "FSMGuard".
    if (name.size() > 3 && R_StringI(name.c_str() + name.size() - 3) == ".AI") name.resize(name.size() - 3);
    if (R_StringI(name.c_str()) == "activator") name = "player";
    for (const std::string& machine : {name, "FSM" + name}) // the second for enemies and the player
        if (const auto found = m_byName.find(machine.c_str()); found != m_byName.end()) return found->second;
    return nullptr;
}

// For a switch from state 0 to 2, the lists before and onState[0] go out while the machine is
// still in 0, and after goes out in 2. The state is looked up once before has been sent, since
// those messages may have switched the machine themselves.
void Messages::run(Machine& machine, const X_LevelMessages& handler, std::optional<int> newState) {
    sendAll(machine, handler.before);
    if (const auto found = handler.onState.find(machine.state); found != handler.onState.end())
        sendAll(machine, found->second);
    if (newState) machine.state = *newState;
    sendAll(machine, handler.after);
}

void Messages::sendAll(Machine& sender, const X_LevelMessages::List& messages) {
    m_senders.push_back(&sender);
    for (const std::string& message : messages) send(sender, message);
    m_senders.pop_back();
    // Only the outermost list empties the stack, so the count covers everything that one cause has
    // led to.
    if (m_senders.empty()) m_sent = 0;
}

// The receiver follows it at once, and whoever hears of it from there.
void Messages::send(Machine& sender, const std::string& message) {
    constexpr int most = 1000;
    // 999 messages are followed, the thousandth reports the circle, and the rest are dropped until
    // the outermost list is done. Without this the nested calls would use up the stack.
    if (m_sent == most) return;
    if (++m_sent == most) return stopCircle();
    // In "Door->FSM_Switch(Open)" the arrow is at 4 and the brackets at 16 and 21, which gives the
    // receiver "Door", the ten letters "FSM_Switch" from 6 on, and "Open" from 17 on. Without an
    // arrow or an opening bracket there is no receiver.
    const std::size_t arrow = message.find("->"), open = message.find('(', arrow), close = message.rfind(')');
    const X_LevelFSM* const receiver =
        arrow < open && open < close ? find(message.substr(0, arrow)) : nullptr;
    if (receiver &&
        receive(m_machines[indexOf(*receiver)], message.substr(arrow + 2, open - arrow - 2).c_str(),
                message.substr(open + 1, close - open - 1).c_str()))
        return;
    // Reached when nobody has that name or the receiver does not know what is meant; the sending
    // goes on with the next message.
    tell(std::string(sender.fsm->getName()) + " sends " + message);
}

void Messages::tell(const std::string& line) {
    // A line is printed once until raise clears the set, or a looping timer would repeat it with
    // each round.
    if (!m_told.insert(line).second) return;
    std::puts(platform::readable(line).c_str());
    std::fflush(stdout);
}

void Messages::stopCircle() {
    std::set<std::string> all, circle;
    // With the senders A, B, C, B, C the names B and C occur twice and are the circle, while A
    // merely led into it. When no name repeats, all of them are listed.
    for (const Machine* const machine : m_senders)
        if (!all.insert(machine->fsm->getName()).second) circle.insert(machine->fsm->getName());
    std::string line = "Stopped, since their messages lead to ever more messages:";
    for (const std::string& name : circle.empty() ? all : circle) line += " " + name;
    tell(line);
}

// --- following

bool Messages::receive(Machine& machine, const R_StringI& what, const R_StringI& argument) {
    if (what == "FSM_Switch") {
        const int state = findState(*machine.fsm, argument);
        // A state without a switch handler gets an empty one here, so the switch still takes
        // place. Adding to the map leaves handlers that are still running where they are.
        if (state >= 0) run(machine, machine.switchTo[argument], state);
        return state >= 0;
    }
    if (what == "FSM_Send") {
        const auto found = machine.send.find(argument);
        if (found != machine.send.end()) run(machine, found->second);
        return found != machine.send.end();
    }
    if (what == "DO_Animate") return animate(machine, argument);
    if (what == "DO_InvertAnimation") {
        // The time stays as it is, so an animation turned round halfway goes back from there, and
        // one that has ended starts to move again.
        machine.isForward = !machine.isForward;
        return machine.isPlaying = machine.animation >= 0;
    }
    return useTimer(machine, what, argument);
}

bool Messages::animate(Machine& machine, const R_StringI& name) {
    for (int i = 0; machine.mesh && i < machine.mesh->getAnimationCount(); ++i) {
        if (name != machine.mesh->getAnimation(i)->getName()) continue;
        // A message for the animation that is already playing starts it anew from its first frame.
        machine.animation = i;
        machine.time = 0;
        machine.isForward = machine.isPlaying = true;
        return true;
    }
    return false;
}

bool Messages::useTimer(Machine& machine, const R_StringI& what, const R_StringI& name) {
    for (std::size_t i = 0; i < machine.timers.size(); ++i) {
        const X_LevelFSM::Timer& kind = *machine.fsm->getTimer(int(i));
        Timer& timer = machine.timers[i];
        if (name != kind.name) continue;
        if (what == "FSM_StartTimer") {
            // Set before the start messages go out, so that one of them can pause this timer.
            timer.left = kind.duration;
            timer.isRunning = true;
            run(machine, timer.atStart);
            return true;
        }
        if (what == "FSM_PauseTimer") timer.isRunning = false;
        // A timer that has run out or was never started has nothing left and stays still, yet the
        // message counts as understood.
        if (what == "FSM_ResumeTimer") timer.isRunning = timer.left > 0;
        return what == "FSM_PauseTimer" || what == "FSM_ResumeTimer";
    }
    return false;
}

// --- time

void Messages::passTimer(Machine& machine, std::size_t index, float seconds) {
    Timer& timer = machine.timers[index];
    // Time is taken off running timers alone, since the first condition ends the test for the
    // others.
    if (!timer.isRunning || (timer.left -= seconds) > 0) return;
    const X_LevelFSM::Timer& kind = *machine.fsm->getTimer(int(index));
    timer.isRunning = kind.isLooping;
    // What was overrun counts for the next round: with a duration of 2 and 0.15 too much, 1.85 are
    // left. After a pass longer than the whole round, 0 is left and the timer ends again in the
    // next pass, as each pass ends it once at most.
    timer.left = kind.isLooping ? std::max(timer.left + kind.duration, 0.0f) : 0;
    run(machine, timer.atEnd); // which may pause it
    // Each new round sends the start messages again, as FSM_StartTimer does.
    if (kind.isLooping && timer.isRunning) run(machine, timer.atStart);
}

void Messages::passAnimation(Machine& machine, float seconds) {
    if (!machine.isPlaying || seconds <= 0) return; // or it would leave its first frame once more
    const X_LevelDynamicMeshAnimation& animation = *machine.mesh->getAnimation(machine.animation);
    const bool leavesFirst = machine.isForward && machine.time <= 0;
    machine.time += machine.isForward ? seconds : -seconds;
    // A long step can leave the first frame and enter the last at once, and then both lists are
    // sent, in that order.
    const bool entersLast = machine.isForward && machine.time >= animation.getLength();
    const bool entersFirst = !machine.isForward && machine.time <= 0;
    if (entersLast) machine.time = animation.getLength();
    if (entersFirst) machine.time = 0;
    // Settled before anything is sent, or the end of this animation would stop one that a message
    // has just begun.
    machine.isPlaying = !entersLast && !entersFirst;
    // Any of these may begin another one.
    const auto sendList = [&](int id) { sendAll(machine, X_LevelMessages::readList(id)); };
    if (leavesFirst) sendList(animation.getMessagesToBeSentWhenLeavingFirstFrameID());
    if (entersLast) sendList(animation.getMessagesToBeSentWhenEnteringLastFrameID());
    if (entersFirst) sendList(animation.getMessagesToBeSentWhenEnteringFirstFrameID());
}

// --- saved games

void Messages::save(R_MemoryFile& file) const {
    // No counts or names are written, so load has to read the same fields in the same order, with
    // as many machines and timers.
    for (const Machine& machine : m_machines) {
        file << machine.state << machine.animation << machine.time << machine.isForward << machine.isPlaying;
        for (const Timer& timer : machine.timers) file << timer.left << timer.isRunning;
    }
}

void Messages::load(R_MemoryFile& file) {
    X_SavedValues values(file);
    // The copy brings along the handlers, meshes and FSMs, which are not in the file, and it
    // replaces the machines only after all of them have passed the check.
    std::vector<Machine> machines = m_machines;
    for (Machine& machine : machines) {
        file >> machine.state >> machine.animation;
        values >> machine.time >> machine.isForward >> machine.isPlaying;
        for (Timer& timer : machine.timers) values >> timer.left >> timer.isRunning;
        const int states = int(machine.fsm->getStates().size()),
                  animations = machine.mesh ? machine.mesh->getAnimationCount() : 0,
                  firstAnimation = machine.isPlaying ? 0 : -1;
        if (machine.state < -1 || machine.state >= states || machine.animation < firstAnimation ||
            machine.animation >= animations)
            file.throwDataError();
    }
    m_machines = std::move(machines);
}
