/*
 * The page of a particle emitter: adds light, brightness and four more curves to what the emitter
 * page already exchanges, and supplies the dialog template for both. Messages not handled here go
 * on to the map of CEmitterFormView, which opens its own curves and watches the shape list. Field
 * ids tie the parts together, as the template gives them as plain numbers.
 */
#include "particles/sparkedit/pages/ParticleEmitterFormView.h"

#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/model/Emitter.h"
#include "particles/sparkedit/pages/Fields.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"

#include <limits>

// Creatable at run time, unlike its base, which needs the default constructor below.
IMPLEMENT_DYNCREATE(CParticleEmitterFormView, CEmitterFormView)

enum { sizeGraph = 1080, rotationGraph, lightColorGraph, lightFalloffGraph = 1084, useLight, brightness };
// Not consecutive: 1088 is not among them, so the ids are listed one by one.
static constexpr int lightOffset[] = {1087, 1089, 1090};

// The range covers 1080 to 1082. The falloff button has an entry of its own because 1083, in
// between, is the field for inherited velocity.
BEGIN_MESSAGE_MAP(CParticleEmitterFormView, CEmitterFormView)
ON_COMMAND_RANGE(sizeGraph, lightColorGraph, &CParticleEmitterFormView::OnGraph)
ON_COMMAND(lightFalloffGraph, &CParticleEmitterFormView::OnGraph)
ON_BN_CLICKED(useLight, &CParticleEmitterFormView::OnUseLight)
END_MESSAGE_MAP()

static constexpr UINT page = 147;

CParticleEmitterFormView::CParticleEmitterFormView() : CEmitterFormView(page) {}

void CParticleEmitterFormView::addTemplate() {
    // Each number must equal an id that an exchange or a message map uses, here or in the base
    // classes. A number changed on one side only leaves GetDlgItem() without its control. The
    // template gives no coordinates, so the order of the entries matters.
    resources<DialogTemplate>().add(page, R"~(
        DIALOG ""
        LTEXT "&Name"; EDITTEXT 1026
        GROUPBOX "Time" {
            LTEXT "Cycle length"; EDITTEXT 1039; LTEXT " s +/- "; EDITTEXT 1002; LTEXT " s"
            CHECKBOX "Cycle looping", 1091
            PUSHBUTTON "Emission Rate...", 1046
            PUSHBUTTON "Element Lifetime Graph...", 1048
        }
        GROUPBOX "Velocity" {
            LTEXT "Random Velocity +/-"; EDITTEXT 1068; EDITTEXT 1032; EDITTEXT 1033; LTEXT " m/s"
            LTEXT "Velocity Inheritance Factor"; EDITTEXT 1083
            PUSHBUTTON "Element Random Velocity Graph...", 1047
            PUSHBUTTON "Direction Graph", 1049
        }
        GROUPBOX "Particles" {
            PUSHBUTTON "Size Multiplier Graph...", 1080
            PUSHBUTTON "Rotation Multiplier Graph...", 1081
        }
        DEFPUSHBUTTON "&Ok", 1; PUSHBUTTON "&Apply", 12321; PUSHBUTTON "&Cancel", 2
        COLUMN
        GROUPBOX "Place" {
            LTEXT ""; CTEXT "X"; CTEXT "Y"; CTEXT "Z"; LTEXT ""
            LTEXT "Offset"; EDITTEXT 1069; EDITTEXT 1070; EDITTEXT 1071; LTEXT " m"
            LTEXT "&Geometry"; COMBOBOX 1041, CBS_DROPDOWNLIST
            LTEXT "Min"; EDITTEXT 1072; EDITTEXT 1073; EDITTEXT 1074; LTEXT " m"
            LTEXT "Max"; EDITTEXT 1075; EDITTEXT 1076; EDITTEXT 1077; LTEXT " m"
            LTEXT "Hotspot"; EDITTEXT 1078; LTEXT " m"
            LTEXT "Falloff"; EDITTEXT 1079; LTEXT " m"
        }
        GROUPBOX "Light" {
            CHECKBOX "Use Light", 1085
            LTEXT "Light Position Offset"; EDITTEXT 1087; EDITTEXT 1089; EDITTEXT 1090; LTEXT " m"
            PUSHBUTTON "Light Color Graph...", 1082; PUSHBUTTON "Light Falloff Graph...", 1084
        }
        GROUPBOX "Stored only" {
            LTEXT "Emission &Type"; COMBOBOX 1042, CBS_DROPDOWNLIST
            LTEXT "Number of Cycles (if Burst)"; EDITTEXT 1040
            LTEXT "Brightness"; EDITTEXT 1086
        }
    )~");
}

void CParticleEmitterFormView::DoDataExchange(CDataExchange* dx) {
    // The base goes first; if one of its fields refuses, the exception leaves the light values
    // below untouched.
    CEmitterFormView::DoDataExchange(dx);
    auto& emitter = values<PSE_ParticleEmitter>();
    fields::exchangeCheck(dx, useLight, emitter.useLight);
    fields::exchange(dx, brightness, emitter.lightBrightness, 0.1f, 100);
    // No limit but that of the type. The lower one is -any, since min() of a float is the smallest
    // positive normal number, not the most negative.
    constexpr float any = std::numeric_limits<float>::max();
    fields::exchange(dx, lightOffset, emitter.lightOffset, -any, any);
}

void CParticleEmitterFormView::OnGraph(UINT button) {
    // Hides the handler of the same name in the base, which still serves 1046 to 1049 through its
    // own map. Four ids arrive here: 1080, 1081, 1082 and, as the last case, 1084.
    const auto& emitter = values<PSE_ParticleEmitter>();
    openGraph(button == sizeGraph         ? emitter.sizeScale
              : button == rotationGraph   ? emitter.rotationScale
              : button == lightColorGraph ? emitter.lightColor
                                          : emitter.lightFalloff);
}

// The tree of emissions marks those with a light.
void CParticleEmitterFormView::OnUseLight() {
    // The click takes over the whole page, not just the box, so any field that refuses stops it.
    // The effect is then unchanged, and the tree is left as it is.
    if (takeOver()) document().showObject(getObject());
}
