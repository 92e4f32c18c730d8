#pragma once

#include "kavro/framework/Command.h"
#include "kavro/properties/NodePropertiesDlg.h"

// Makes the polygon under the mouse emit light or, outside of the texture mode, all polygons of the selected
// meshes. Those that did so already get new lights; what was made is selected.
class KV_AssignDefaultLightCommand : public KV_Command {
public:
    // Without `useDefaults` the properties of the lights are shown, and a polygon under the mouse keeps the
    // light that it has.
    explicit KV_AssignDefaultLightCommand(bool useDefaults)
        : KV_Command(useDefaults ? "Assign Default Light" : "Assign Light", "Make polygons emit light"),
          m_useDefaults(useDefaults) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    void showProperties(bool areNew);

    KV_NodePropertiesDlg m_sheet;
    KV_PropertyViewer m_viewer;
    bool m_useDefaults;
};

// Takes the light from the polygon under the mouse, or from all polygons of the selected meshes.
class KV_RemoveLightSourceCommand : public KV_Command {
public:
    KV_RemoveLightSourceCommand() : KV_Command("Remove Light Source", "Let polygons emit no light") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
