/*
 * Registers the text templates of the plug-in's three dialogs while the module's static objects
 * are initialised, so that they are in place before the host can call an export. The templates go
 * into the table asked for once the module's own state is current. Nothing ties the control
 * numbers in the text to the enums in Resources.h when compiling, so a change to one needs the
 * same change in the other.
 */
#include "maxplugins/qmexport/Resources.h"

#include "platform/windows/DialogTemplate.h"

// Defined above `areAdded` because objects of one source file are initialised in the order they
// stand, and the lambda below needs this one ready.
const AFX_MODULE_STATE qmExportModule;

// The day on which this one source file was compiled; a build that recompiles only others keeps
// the old date.
const char* buildDate() { return __DATE__; }

[[maybe_unused]] static const bool areAdded = [] {
    AFX_MANAGE_STATE(&qmExportModule);
    ResourceTable<DialogTemplate>& dialogs = resources<DialogTemplate>();
    dialogs.add(AboutDialog, R"~(
        DIALOG "About"
        LTEXT "QM2.0 Exporter v1.1, October 2001"
        LTEXT "Writes scenes as the engine's models."
        LTEXT "Skins go into a file of their own beside the model."
        DEFPUSHBUTTON "OK", 1
    )~");
    // 1025 is `ExportInfoText` here and `PositionField` in the Export dialog. They don't clash,
    // since a control is looked up within its own dialog.
    dialogs.add(ExportInfoDialog, R"~(
        DIALOG "Export Info", 517, 199
        EDITTEXT 1025, 7, 7, 503, 164, ES_MULTILINE | ES_READONLY | WS_VSCROLL
        DEFPUSHBUTTON "OK", 1, 460, 178, 50, 14
    )~");
    // Buttons 1 and 2 are Windows' IDOK and IDCANCEL; DoExport goes on only when DoModal returns
    // the first.
    dialogs.add(ExportDialog, R"~(
        DIALOG "Export"
        GROUPBOX "Animation" {
            LTEXT "&Start frame"; EDITTEXT 1031; SPIN 1032
            LTEXT "&End frame"; EDITTEXT 1033; SPIN 1034
            LTEXT "Loop &to frame"; EDITTEXT 1035; SPIN 1036
            CHECKBOX "Use global animation range", 1038
            LTEXT "min. delta &pos."; EDITTEXT 1025; SPIN 1026
            LTEXT "min. delta &rot."; EDITTEXT 1027; SPIN 1028
            LTEXT "Frame to frame rot. interpolation:"
            COMBOBOX 1039 CBS_DROPDOWNLIST
            CHECKBOX "Maintain matrix scaling", 1037
            CHECKBOX "&Loop when finished", 1022
            LTEXT ""; CHECKBOX "Loop interpolation", 1020
            LTEXT ""; CHECKBOX "Dec. end frame by one", 1042
            LTEXT "Sample rate"; EDITTEXT 1029; SPIN 1030
        }
        COLUMN
        GROUPBOX "Export" {
            CHECKBOX "&Geometry", 1000
            LTEXT ""; CHECKBOX "S&kinning", 1010
            CHECKBOX "&Animation", 1001
            CHECKBOX "Cameras", 1002
            CHECKBOX "Lights", 1003
            CHECKBOX "&Materials", 1004
            CHECKBOX "&Helpers", 1005
            CHECKBOX "Environment", 1006
        }
        GROUPBOX "Remove" {
            CHECKBOX "Floating vertices", 1007
            CHECKBOX "Hidden objects", 1008
        }
        COLUMN
        GROUPBOX "Textures" {
            LTEXT "Path:"; COMBOBOX 1013 CBS_DROPDOWN
            CHECKBOX "&Copy textures to export path", 1015
        }
        GROUPBOX "Misc" {
            CHECKBOX "Re-Scale", 1009; EDITTEXT 1023; SPIN 1024
            CHECKBOX "Dump info", 1016
            CHECKBOX "Retain hierarchies", 1018
            CHECKBOX "Use pivot as mesh center", 1040
            CHECKBOX "Save references only once", 1041
        }
        DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2
    )~");
    return true;
}();
