#pragma once

// Whether the visual debugger is wanted. There is none yet that one could connect to.
class X_PhysicsToggle {
public:
    X_PhysicsToggle() = delete;

    static void setUseHavokVDB(bool use) { sm_bUseHavokVDB = use; }
    static bool useHavokVDB() { return sm_bUseHavokVDB; }

private:
    static inline bool sm_bUseHavokVDB = false;
};
