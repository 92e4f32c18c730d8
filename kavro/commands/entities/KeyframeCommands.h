#pragma once

#include "kavro/framework/Command.h"

// Puts every dynamic mesh of the level at its default keyframe, or at the one that it is lit at.
class KV_GotoDefaultKeyframesCommand : public KV_Command {
public:
    explicit KV_GotoDefaultKeyframesCommand(bool useDefault)
        : KV_Command(useDefault ? "Goto Default Keyframes" : "Goto Lighting Keyframes"),
          m_useDefault(useDefault) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool keepsPick() const override { return true; }

private:
    bool m_useDefault;
};

// Plays `animation` of the entity in `parent` in the scene view.
class KV_PlayAnimationCommand : public KV_Command {
public:
    KV_PlayAnimationCommand() : KV_Command("Play Animation") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool keepsPick() const override { return true; }
};

class KV_ToggleAnimateModeCommand : public KV_Command {
public:
    KV_ToggleAnimateModeCommand()
        : KV_Command("Toggle Animate Mode", "Move only the keyframe that a dynamic mesh stands at") {}
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Open the dialogs of the dynamic mesh under the mouse. Keyframes inside a closed prefab can only be looked
// at.
class KV_ShowAnimationMgrCommand : public KV_Command {
public:
    KV_ShowAnimationMgrCommand()
        : KV_Command("Animation Management", "Edit the animations of the mesh under the mouse") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    const char* getRefusal() const override;
    bool keepsPick() const override { return true; }
};
class KV_ShowKeyFrameMgrCommand : public KV_Command {
public:
    KV_ShowKeyFrameMgrCommand()
        : KV_Command("Keyframe Management", "Edit the keyframes of the mesh under the mouse") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    const char* getRefusal() const override;
    bool keepsPick() const override { return true; }

private:
    bool m_viewOnly = false;
};
