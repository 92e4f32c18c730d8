#pragma once

#include "runtime/zonert/LevelReading.h"

// A state machine: where its owner stands, its states, and where the level's texts hold its messages. The
// game reads these with X_LevelMessages.
//
// The level's start, and the start and end of each timer, have one handler: what is sent before the state
// changes, by the present state, and after. "Send", "switch" and "other" have a table of handlers, whose
// names are in small letters. Animations have plain lists.
//
// A game raises some of the other events itself: "T_Activate" of a trigger; "OnActivate", "OnDeath",
// "OnLowHealth", "OnPlayerAttack" and "OnUse" of characters; and "DO_MovedToInvalidPosition",
// "DO_MovedToInvalidPositionEnds", "DO_BulletCollides" and "DO_OnDeath" of dynamic meshes.
//
// A message names its receiver, whatever the letter case:
//
//     ::Store::Door->DO_Animate(open);
//     ::Hall::guard1->FSM_Switch(alert);         an enemy, whose machine is called "FSM::Hall::guard1"
//     ::Hall::guard1.AI->AI_SetTarget(player);   the same; the player's machine is "FSMPlayer"
//     activator->FSM_Send(hurt);                 who set the trigger off
//     player->Say("Go left, then up", 3);        a text with a comma has quotes unless it is alone
//
// Some arrive rewritten. Of AI_AddPatrolCommand( wpA, wpB ) the exporter makes
// AI_AddCommand(PATROL, NOTHING, "wpA&wpB"), and of EnableExit a call on the game itself:
// Vantor_GameMode->GM_EnableExit( ::Hall::Exit0, yes );
//
// Yes and no arrive as the designer wrote them: yes, true, on or 1, and no, false, off or 0, in any letter
// case.
class X_LevelFSM : public X_LevelRecord<X_LevelFSM> {
public:
    static constexpr unsigned SmallestSize = 119; // of a stored record

    // Once all are read: whoever goes up from one that carries itself would never arrive.
    static void refuseCircles(const X_LevelReading& reading);

    struct Timer {
        const char* name = "";
        bool isLooping = false;
        float duration = 0;
        int startMessagesID = 0, endMessagesID = 0;
    };

    const char* getName() const { return m_name; }
    const M_Matrix4x3& getMatrix() const { return m_matrix; }
    int getRoomIndex() const { return m_room; }
    // The dynamic mesh that carries its owner along, and the owner's place in it or else in the level.
    const X_LevelFSM* getParentDynamicMeshFSM() const { return m_parent; }
    const M_Matrix4x3& getObjectToParent() const { return m_objectToParent; }

    const char* getDefaultState() const { return m_defaultState; }
    const std::vector<R_StringI>& getStates() const { return m_states; }
    // Where X_LevelMessages reads: one handler, then three tables.
    int getOnInitMessagesID() const { return m_onInitMessages; }
    int getSendMessagesID() const { return m_sendMessages; }
    int getSwitchMessagesID() const { return m_switchMessages; }
    int getOtherMessagesID() const { return m_otherMessages; }
    int getTimerCount() const { return int(m_timers.size()); }
    const Timer* getTimer(int index) const { return &m_timers[index]; }

private:
    friend X_LevelRecord;
    void read(X_LevelReading& reading);

    const char* m_name = "";
    M_Matrix4x3 m_matrix, m_objectToParent;
    int m_room = -1;
    const X_LevelFSM* m_parent = nullptr;
    const char* m_defaultState = "";
    std::vector<R_StringI> m_states;
    int m_onInitMessages = 0, m_sendMessages = 0, m_switchMessages = 0, m_otherMessages = 0;
    std::vector<Timer> m_timers;
};
