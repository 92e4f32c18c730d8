#pragma once

// What the game's objects derive from, so that bodies can tell whose they are. X_RigidBody::getType() tells
// the kind of a body; those of characters, dynamic objects, triggers, portals and level items have an
// accessor. The simulation only keeps their addresses.

class X_RuntimeCharacterBase {
public:
    virtual ~X_RuntimeCharacterBase() = default;
};
class X_RuntimeDynamicObjectBase {
public:
    virtual ~X_RuntimeDynamicObjectBase() = default;
};
class X_RuntimeTriggerBase {
public:
    virtual ~X_RuntimeTriggerBase() = default;
};
class X_RuntimePortalBase {
public:
    virtual ~X_RuntimePortalBase() = default;
};
class X_RuntimeRoomBase {
public:
    virtual ~X_RuntimeRoomBase() = default;
};
class X_RuntimeLevelItemBase {
public:
    virtual ~X_RuntimeLevelItemBase() = default;
};
