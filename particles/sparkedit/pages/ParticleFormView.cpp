/*
 * Shows one PSE_Particle on a form page and writes the user's changes back. The layout is a text
 * template whose control numbers have to agree with the enum, which the message map and the
 * exchange use. DoDataExchange runs in both directions: it fills the controls from the particle,
 * or checks and stores what was typed. The import goes around it, changing the particle inside a
 * document edit and then refreshing the button's caption itself.
 */
#include "particles/sparkedit/pages/ParticleFormView.h"

#include "bedrock/Script.h"
#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/dialogs/SelectString.h"
#include "particles/sparkedit/model/Exceptions.h"
#include "particles/sparkedit/model/Particle.h"
#include "particles/sparkedit/pages/Fields.h"
#include "particles/sparkedit/pages/ScriptDialog.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"

IMPLEMENT_DYNCREATE(CParticleFormView, CElementFormView)

enum {
    // The template repeats these numbers as plain digits. Entries without a value count on from
    // the one before, so rotationStart is 1005 and randomSequence 1118; a new entry put in between
    // shifts its followers away from their controls.
    maximumRate = 1002,
    rotationEnd = 1004,
    rotationStart,
    animation = 1028,
    randomFirstFrame = 1045,
    randomDirection,
    mirrorX,
    mirrorY,
    lighting,
    bitmaps = 1052,
    rotateWithCamera = 1060,
    sizeGraph = 1062,
    rotationGraph,
    alphaGraph = 1097,
    colorGraph,
    minimumRate = 1105,
    stretchGraph,
    useStretch,
    alignStretch = 1117,
    randomSequence
};

// A range covers the numbers from its first to its last, so the two buttons of a pair must stay
// neighbours. stretchGraph, 1106, lies apart from both pairs and has its own entry.
BEGIN_MESSAGE_MAP(CParticleFormView, CElementFormView)
ON_CBN_SELCHANGE(animation, &CParticleFormView::enableFields)
ON_COMMAND_RANGE(sizeGraph, rotationGraph, &CParticleFormView::OnGraph)
ON_COMMAND_RANGE(alphaGraph, colorGraph, &CParticleFormView::OnGraph)
ON_COMMAND(stretchGraph, &CParticleFormView::OnGraph)
ON_BN_CLICKED(bitmaps, &CParticleFormView::OnImportBitmaps)
END_MESSAGE_MAP()

static constexpr UINT page = 131;

CParticleFormView::CParticleFormView() : CElementFormView(page) {}

void CParticleFormView::addTemplate() {
    resources<DialogTemplate>().add(page, R"~(
        DIALOG ""
        LTEXT "&Name"; EDITTEXT 1026
        GROUPBOX "Particle Bitmaps" {
            LTEXT "Container"; PUSHBUTTON "Import", 1052 BS_NAME
            LTEXT "Animation &Type"; COMBOBOX 1028, CBS_DROPDOWNLIST
            LTEXT "Animation FPS m&in"; EDITTEXT 1105; LTEXT " max "; EDITTEXT 1002
            CHECKBOX "Random &1st Frame", 1045
            CHECKBOX "Randomize bitmap sequence direction", 1118
        }
        GROUPBOX "Over the particle's life" {
            PUSHBUTTON "&Size Graph...", 1062
            PUSHBUTTON "&Rotation Graph...", 1063
            PUSHBUTTON "Vertex Alpha Graph", 1097
            PUSHBUTTON "R&GB Color Graph", 1098
            PUSHBUTTON "Stretch Graph...", 1106
        }
        DEFPUSHBUTTON "&Ok", 1; PUSHBUTTON "&Apply", 12321; PUSHBUTTON "&Cancel", 2
        COLUMN
        GROUPBOX "Movement" {
            LTEXT "&Gravity multiplier"; EDITTEXT 1001
            LTEXT "Air Resistance Constant"; EDITTEXT 1003
            LTEXT "Air Resistance (El. Velocity)"; COMBOBOX 1029, CBS_DROPDOWNLIST
            LTEXT "Air Resistance (El. Size)"; COMBOBOX 1032, CBS_DROPDOWNLIST
        }
        GROUPBOX "Rotation" {
            LTEXT "Random rotation from"; EDITTEXT 1005; LTEXT "° to "; EDITTEXT 1004; LTEXT "°"
            CHECKBOX "Randomize rotation &direction", 1046
        }
        GROUPBOX "Look" {
            CHECKBOX "Random mirroring   &X", 1047; CHECKBOX "&Y", 1048
            CHECKBOX "Enable Particle &Lighting", 1049
            CHECKBOX "Use stretch", 1107; CHECKBOX "align stretch", 1117
        }
        GROUPBOX "Stored only" {
            CHECKBOX "Rotate Particles with Camera (no blurring)", 1060
        }
    )~");
}

void CParticleFormView::fillLists() {
    CElementFormView::fillLists();
    // The order must match PS_Animation, because enableFields compares the chosen entry with the
    // number of PS_Animation::Looping.
    fields::fillList(*this, animation, {"Looping", "Lifetime"});
}

// Makes the caption of the import button: the file fire.pml with the block "Flame [fire.pml]"
// gives "fire.pml: Flame". Without a file it is the word Import, and without a block name the file
// alone.
static CString nameOfBitmaps(const PSE_Particle& particle) {
    if (particle.containerFile.IsEmpty()) return "Import";
    const CString file = platform::fileNameOf(particle.containerFile);
    const int end = particle.containerBlock.Find(" ["); // the file follows there too
    const CString block = end < 0 ? particle.containerBlock : particle.containerBlock.Left(end);
    return block.IsEmpty() ? file : file + ": " + block;
}

void CParticleFormView::DoDataExchange(CDataExchange* dx) {
    CElementFormView::DoDataExchange(dx);
    auto& particle = values<PSE_Particle>();
    fields::exchangeChoice(dx, animation, particle.animation);
    fields::exchange(dx, minimumRate, particle.minimumFrameRate, 0.001f, 1000);
    fields::exchange(dx, maximumRate, particle.maximumFrameRate, 0.001f, 1000);
    // Both rates have been read by now, so the new values are compared. Looping refuses 30 to 15
    // but takes 15 to 15; Lifetime, which disables these fields, takes either.
    if (dx->m_bSaveAndValidate && particle.animation == PS_Animation::Looping &&
        particle.minimumFrameRate > particle.maximumFrameRate)
        dx->Fail("Invalid looping FPS value");
    fields::exchangeCheck(dx, randomFirstFrame, particle.randomFirstFrame);
    fields::exchangeCheck(dx, rotateWithCamera, particle.rotateWithCamera);
    fields::exchange(dx, rotationStart, particle.rotationStart, -360, 360);
    fields::exchange(dx, rotationEnd, particle.rotationEnd, -360, 360);
    // Each box stands for one bit of `flags`. Some pairs cannot be told from the names: X goes
    // with PS_RandomMirrorV and Y with PS_RandomMirrorU, "Use stretch" is PS_AlignToVelocity and
    // "align stretch" is PS_Trail.
    static constexpr struct {
        int id;
        PS_ParticleFlag flag;
    } boxes[] = {{randomDirection, PS_RandomRotationDirection},
                 {mirrorY, PS_RandomMirrorU},
                 {mirrorX, PS_RandomMirrorV},
                 {lighting, PS_Lit},
                 {useStretch, PS_AlignToVelocity},
                 {alignStretch, PS_Trail},
                 {randomSequence, PS_RandomReverse}};
    for (const auto& box : boxes) fields::exchangeBit(dx, box.id, particle.flags, box.flag);
    if (!dx->m_bSaveAndValidate) SetDlgItemText(bitmaps, nameOfBitmaps(particle));
}

void CParticleFormView::enableFields() {
    // Asks the list and not the particle, which gets the new choice only with a saving exchange.
    fields::enable(*this, {randomSequence, minimumRate, maximumRate, randomFirstFrame},
                   fields::getChoice(*this, animation) == int(PS_Animation::Looping));
}

void CParticleFormView::OnGraph(UINT button) {
    const auto& particle = values<PSE_Particle>();
    // The stretch graph is what remains at the end, so a new button sent here by the message map
    // needs its own case or it opens that one.
    openGraph(button == sizeGraph       ? particle.size
              : button == rotationGraph ? particle.rotation
              : button == alphaGraph    ? particle.alpha
              : button == colorGraph    ? particle.color
                                        : particle.stretch);
}

void CParticleFormView::OnImportBitmaps() {
    CString file;
    // The typing is finished first; when that fails, no file dialog appears.
    if (!document().finishTyping() ||
        !PSE_askForScript("Last PML file open location", "Particle Bitmap Lists (*.pml;*.txt)|*.pml;*.txt||",
                          ".PML", file))
        return;
    const R_Script script(file);
    const std::vector<CString> blocks = PSE_Particle::getContainerBlocks(script);
    if (blocks.empty())
        R_throw<PSE_ImportBitmapException>("Script must contain at least one block of definitions");
    CString block = blocks.front();
    // A single block is taken without asking. Cancelling returns before the edit begins, so the
    // particle stays as it was.
    if (blocks.size() > 1) {
        CDlgSelectString dialog("Select Particle Bitmap", blocks, this);
        if (dialog.DoModal() != IDOK) return;
        block = dialog.selected;
    }
    CString summary;
    auto& particle = static_cast<PSE_Particle&>(*getObject());
    // The edit fills `summary`, but it is shown after finishEdit, so that the message box does not
    // hold the edit open.
    document().edit([&] { particle.importBitmaps(file, block, &summary); });
    document().finishEdit();
    SetDlgItemText(bitmaps, nameOfBitmaps(particle));
    AfxMessageBox(summary, MB_ICONINFORMATION);
}
