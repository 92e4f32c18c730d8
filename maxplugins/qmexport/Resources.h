#pragma once

#include "platform/windows/Resource.h"

// The plug-in's dialogs have numbers of its own. Whatever is called from outside and shows them says first:
//
//     AFX_MANAGE_STATE(&qmExportModule);
extern const AFX_MODULE_STATE qmExportModule;

enum DialogId : unsigned { AboutDialog = 129, ExportDialog = 130, ExportInfoDialog = 131 };

// The controls of the Export dialog, with the numbers that its template has for them. Each field comes just
// before its spinner.
enum ExportControl : int {
    GeometryBox = 1000,
    AnimationBox = 1001,
    CamerasBox = 1002,
    LightsBox = 1003,
    MaterialsBox = 1004,
    HelpersBox = 1005,
    EnvironmentBox = 1006,
    FloatingVerticesBox = 1007,
    HiddenObjectsBox = 1008,
    RescaleBox = 1009,
    SkinningBox = 1010,
    TexturePathList = 1013,
    CopyTexturesBox = 1015,
    DumpInfoBox = 1016,
    RetainHierarchiesBox = 1018,
    LoopInterpolationBox = 1020,
    LoopBox = 1022,
    RescaleField = 1023,
    RescaleSpinner = 1024,
    PositionField = 1025,
    PositionSpinner = 1026,
    RotationField = 1027,
    RotationSpinner = 1028,
    SampleRateField = 1029,
    SampleRateSpinner = 1030,
    StartField = 1031,
    StartSpinner = 1032,
    EndField = 1033,
    EndSpinner = 1034,
    LoopToField = 1035,
    LoopToSpinner = 1036,
    MaintainScalingBox = 1037,
    GlobalRangeBox = 1038,
    InterpolationList = 1039,
    PivotAsCenterBox = 1040,
    ReferencesOnceBox = 1041,
    DecreaseEndBox = 1042,
};
enum ExportInfoControl : int { ExportInfoText = 1025 };

const char* buildDate(); // "Mar 31 2003"
