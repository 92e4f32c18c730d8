#pragma once

class KV_EntityTransfer;
class KV_KavroLevel;

// A level has one player. Whichever came in with another level goes into it: its states, events and timers
// under free names, its messages as comments, and what was sent to it is sent to the player that stays.
void mergePlayers(KV_KavroLevel& level, KV_EntityTransfer& transfer);
