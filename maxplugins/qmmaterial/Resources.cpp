/*
 * Registers the plug-in's strings and dialog pages from code and hands out the strings by id. The
 * registration happens once, during static initialisation, with the module's state current, and
 * lookups must make the same state current to find the entries. The pages describe only which
 * controls there are; their behaviour comes from the ParamPage bindings that use the same ids.
 */
#include "maxplugins/qmmaterial/Resources.h"

#include "platform/windows/DialogTemplate.h"

#include <algorithm>

// Must stay above areAdded: objects in one source file are initialised from top to bottom, and the
// registration uses this one.
const AFX_MODULE_STATE qmMaterialModule;

static void addStrings() {
    // Some texts occur under several ids, such as "None" for lighting and for a missing map, so
    // that either can be reworded alone.
    static constexpr std::pair<UINT, const char*> texts[] = {
        {MaterialClassString, "QM Material"},
        {LibraryString, "QM Material"},
        {CategoryString, "Zorvel"},
        {BasicParametersString, "Basic Parameters"},
        {TexturesString, "Textures"},
        {6, "Blend"},
        {AdditiveString, "Additive"},
        {MultiplicativeString, "Multiplicative"},
        {NoLightingString, "None"},
        {ColorString, "Color"},
        {GouraudString, "Gouraud"},
        {NoMapString, "None"},
        {TextureClassString, "QM Texture"},
        {TextureDescriptorString, "QM Texture"},
        {SelectBitmapString, "Select bitmap"},
        {TextureBasicString, "Basic Parameters"},
        {AnimationString, "Animation"},
        {FileNotFoundString, "File '%s' not found"},
        {ErrorCaptionString, "QM Texture error"},
        {InvalidFileString, "Invalid File Name: %s"},
        {PhongString, "Phong"},
        {EnvironmentString, "Environment"},
        {Uvw2String, "UVW 2"},
        {CopyString, "Copy"},
        {ModelingString, "Modeling Parameters"},
        {Uvw1String, "UVW 1"},
    };
    for (const auto& [id, text] : texts) resources<CString>().add(id, text);
}

// Control ids need to be unique only within a page: 1031 is a list on the material's textures page
// and a button on the texture's basic page. An id that changes here must change in the page's
// constructor and its enable as well.
static void addPages() {
    ResourceTable<DialogTemplate>& pages = resources<DialogTemplate>();
    // The BS_OWNERDRAW buttons leave their painting to code and are the ones fetched as colour
    // swatches. CBS_DROPDOWNLIST allows picking but no typing, so a selection is one of the
    // strings added by the binding. Each SPIN follows the EDITTEXT it works with, as 1019 does
    // 1018.
    pages.add(MaterialBasicPage, R"~(
        DIALOG "" WS_CHILD
        GROUPBOX "Surface" {
            CHECKBOX "2-Sided", 1000; CHECKBOX "Fogging", 1002
            CHECKBOX "Invisible Geometry", 1003
            CHECKBOX "Vertex Alpha:", 1016; EDITTEXT 1018; SPIN 1019
        }
        GROUPBOX "Light" {
            LTEXT "Ambient"; PUSHBUTTON "Ambient Color", 1004 BS_OWNERDRAW
            LTEXT "Diffuse"; PUSHBUTTON "Diffuse Color", 1005 BS_OWNERDRAW; COMBOBOX 1007 CBS_DROPDOWNLIST
            LTEXT "Specular"; PUSHBUTTON "Specular Color", 1006 BS_OWNERDRAW; COMBOBOX 1008 CBS_DROPDOWNLIST
            LTEXT "Specular exponent"; EDITTEXT 1015; SPIN 1017
        }
    )~");
    // The label "Reference Value" has an id, unlike other labels, because it is greyed along with
    // its spinner.
    pages.add(MaterialTexturesPage, R"~(
        DIALOG "" WS_CHILD
        CHECKBOX "Diffuse", 1020; PUSHBUTTON "None", 1022 BS_NAME; COMBOBOX 1032 CBS_DROPDOWNLIST
        CHECKBOX "Alpha Blend", 1021; PUSHBUTTON "None", 1023 BS_NAME
        CHECKBOX "Reflection", 1024; PUSHBUTTON "None", 1026 BS_NAME; COMBOBOX 1033 CBS_DROPDOWNLIST
        CHECKBOX "Lit", 1059; COMBOBOX 1031 CBS_DROPDOWNLIST
        CHECKBOX "Specular", 1025; PUSHBUTTON "None", 1027 BS_NAME
        CHECKBOX "Mask", 1028; PUSHBUTTON "None", 1029 BS_NAME; COMBOBOX 1034 CBS_DROPDOWNLIST
        CHECKBOX "Alpha Compare", 1030; CHECKBOX "Edge Blend", 1035
        LTEXT "Reference Value", 1062; EDITTEXT 1060; SPIN 1061
    )~");
    pages.add(MaterialModelingPage, R"~(
        DIALOG "" WS_CHILD
        CHECKBOX "Unshaded", 1054; CHECKBOX "Wire frame", 1055
        CHECKBOX "View transparency:", 1058; EDITTEXT 1056; SPIN 1057
    )~");
    // Each radio button has its own id, and a binding gives it the value it stands for.
    pages.add(TextureBasicPage, R"~(
        DIALOG "" WS_CHILD
        LTEXT "Bitmap:"; PUSHBUTTON "None", 1031 BS_NAME
        PUSHBUTTON "Reload", 1033
        GROUPBOX "Filtering" {
            RADIOBUTTON "None", 1100
            RADIOBUTTON "Bilinear", 1101
            RADIOBUTTON "Trilinear", 1102
            RADIOBUTTON "Anisotropic", 1103
            RADIOBUTTON "Auto", 1104
        }
        GROUPBOX "Mipmaps" {
            RADIOBUTTON "Auto", 1037
            RADIOBUTTON "Manual", 1038; EDITTEXT 1039; SPIN 1040
        }
    )~");
    pages.add(TextureAnimationPage, R"~(
        DIALOG "" WS_CHILD
        CHECKBOX "Automatic start", 1041
        CHECKBOX "Random start frame", 1046
        LTEXT "Start Frame:"; EDITTEXT 1043; SPIN 1042
        LTEXT "Playback FPS:"; EDITTEXT 1044; SPIN 1045
        GROUPBOX "End Condition" {
            RADIOBUTTON "Loop", 1048
            RADIOBUTTON "Ping Pong", 1049
            RADIOBUTTON "Hold", 1050
        }
    )~");
}

// The value itself is of no use; initialising it runs the registration when the module is loaded,
// before a dialog can ask for a page.
[[maybe_unused]] static const bool areAdded = [] {
    AFX_MANAGE_STATE(&qmMaterialModule);
    addStrings();
    addPages();
    return true;
}();

// Returns text in one of eight buffers used in turn. A result stays intact through the next seven
// calls and is overwritten by the eighth, so several can be used in one expression, but whoever
// keeps a text must copy it.
const char* GetString(int id) {
    static char buffers[8][512];
    static int next = 0;
    char* const buffer = buffers[next];
    next = (next + 1) % 8;
    AFX_MANAGE_STATE(&qmMaterialModule);
    const CString text = AfxLoadString(UINT(id));
    // Leaves one of the 512 bytes for the closing zero; a longer text is cut to 511.
    const int length = std::min(text.GetLength(), 511);
    std::copy_n(text.GetString(), length, buffer);
    buffer[length] = '\0';
    return buffer;
}
