#pragma once

// What the game's objects derive from, so that bodies can tell whose they are: each kind of body has an
// accessor, and X_RigidBody::getType() tells the kind. The simulation only keeps their addresses.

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
