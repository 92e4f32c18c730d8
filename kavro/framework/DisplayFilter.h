#pragma once

#include "kavro/framework/Command.h"
#include "platform/windows/Accelerators.h"
#include "platform/windows/Dialog.h"

class KV_Material;
class KV_Polygon;

// What the scene views show. Kept in the profile's section "Local preferences\Display Filter".
struct KV_DisplayFilter {
    bool IsRooms = true;
    int RoomsCount = 3; // rooms that many portals away stay shown
    bool ShowBB = false, StaticObjects = true, NodrawAllObjects = true, DynamicObjects = true;
    bool NodrawOnlyDynamic = false, DynamicObjectsName = false, DynamicObjectsType = false;
    bool NonRendering = false, NonCollidingChar = false, NonCollidingBullet = false, NonExporting = true;
    bool AINodes = true, KeyPoints = true, KeyPointsName = false, KeyPointsType = false;
    bool Triggers = true, TriggersName = false, TriggersType = false;
    bool DynamicLights = true, DynLightsRadius = false, Exits = true, ExitsName = false;
    bool RadiosityLights = true, Ungrouped = false, Grid = true, LocatorIcons = false, BBHulls = false;
    bool Wireframe = true, WireframeNoCulling = false, WireframeDrawTriangles = false;
    bool LightmapDensity = false, Spotlights = false, PPNs = false, PPNNames = false, VLBoxes = true;
    bool GPCritical = true, NonGPCritical = true, PolygonNormals = false;

    bool operator==(const KV_DisplayFilter&) const = default;
};

// The display filter with its window, "Show objects of type". The filter works without the window.
class MFC_DisplayFilterDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    static MFC_DisplayFilterDlg& instance();

    void ensureCreated(); // hidden, where it last stood
    void readProfile();
    void writeProfile(); // what has changed: another editor may have written the rest meanwhile

    const KV_DisplayFilter& getFilter() const { return m_filter; }
    KV_DisplayFilter& accessFilter() { return m_filter; }
    int roomsCount() const { return m_filter.RoomsCount; }
    bool showDynLightsRadius() const { return m_filter.DynLightsRadius; }
    bool showLightmapDensity() const { return m_filter.LightmapDensity; }
    bool showRadiosityLights() const { return m_filter.RadiosityLights; }

    // True when it must not be drawn.
    bool isFilteredOut(const KV_LevelEntity* entity) const;
    bool isPolygonFilteredOut(const KV_Polygon* polygon, const KV_Material* material, bool dynamic) const;

    // Flips a switch from outside, with all that follows from it.
    void toggle(bool KV_DisplayFilter::*flag);
    void show(bool KV_DisplayFilter::*flag) {
        if (!(m_filter.*flag)) toggle(flag);
    }
    void redrawActiveDocument();

protected:
    void DoDataExchange(CDataExchange* exchange) override;
    BOOL OnInitDialog() override;
    BOOL PreTranslateMessage(MSG* message) override;

private:
    MFC_DisplayFilterDlg();

    void OnFilterControl(UINT id);
    void OnFilterKey(UINT id);
    void OnRoomsCount();
    void OnMove(int x, int y);
    void enableDependentControls();
    void changed(bool KV_DisplayFilter::*flag); // does what follows from it
    void markNoDrawMeshes(bool dynamic);
    void markPortals();

    KV_DisplayFilter m_filter, m_stored; // the second as this run has last read or written it
    HACCEL m_accelerators = nullptr;
    int m_xpos = 0, m_ypos = 0;
};

// Flips one switch of the filter by its key.
class KV_ChangeDisplayFilterCommand : public KV_Command {
public:
    explicit KV_ChangeDisplayFilterCommand(int item);
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    int m_item;
};

class KV_ViewDisplayFiltersCommand : public KV_Command {
public:
    KV_ViewDisplayFiltersCommand() : KV_Command("View Display Filters") {}
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;
};
