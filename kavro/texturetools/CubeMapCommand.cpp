/*
 * Renders six views from the position of the selected entity and saves them side by side as one
 * TGA picture. The command asks for the size of a face and for a file, then borrows the document's
 * own camera and rendering context. A helper object changes their settings when it is made and
 * puts them back when it goes out of scope, so leaving early restores them too.
 */
#include "kavro/texturetools/CubeMapCommand.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/TextDialogs.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/View.h"
#include "scenedoc/materials/IconImage.h"

#include <cstdlib>
#include <numbers>

namespace {

constexpr char section[] = "Local preferences\\CubeMap", entry[] = "CubeMapSize";

// The view sees a quarter of the way around, and nothing but what the game shows there, until this ends.
class CubeView {
public:
    // The initialisers copy the camera, field of view and rooms before the body changes them; the
    // destructor needs those copies.
    CubeView(MFC_KavroDoc& document, const M_Vector3d& from)
        : m_document(document), m_camera(*document.getCamera()), m_fov(document.getPreferences()->getFOV()),
          m_rooms(context().accessRooms()) {
        document.accessCamera()->setPosition(from);
        document.accessPreferences()->setFOV(90);
        context().setSquare(true);
        context().setPlainRender(true);
        context().accessRooms().reset(); // those near the designer may be far from here
    }
    ~CubeView() {
        *m_document.accessCamera() = m_camera;
        m_document.accessPreferences()->setFOV(m_fov);
        context().setSquare(false);
        context().setPlainRender(false);
        context().accessRooms() = m_rooms;
        context().forgetDrawn(); // the mouse is over something else
    }
    // A second object would restore the settings a second time.
    CubeView(const CubeView&) = delete;
    CubeView& operator=(const CubeView&) = delete;

    // False when nothing could be drawn; the view tells why.
    bool draw(float pitch, float yaw, int size, G_Image& face) {
        m_document.accessCamera()->setAngles(pitch, yaw, 0);
        context().render();
        if (!context().isEnabled()) return false;
        G_Image screen, frame(context().getWidth(), context().getHeight());
        context().grabFrame(&screen);
        // The grabbed picture is laid into one of exactly the context's size before it is scaled
        // down to the face.
        frame.copy(screen, 0, 0);
        face = createIconImage(frame, size, size);
        return true;
    }

private:
    KV_RenderingContext& context() const { return *m_document.getRenderingContext(); }

    // Must stay the first member: context() reads it while m_rooms is being initialised.
    MFC_KavroDoc& m_document;
    KV_Camera m_camera;
    double m_fov;
    KV_RoomTracker m_rooms;
};

// Gives an empty string when the dialog is cancelled. Otherwise the chosen directory is kept as
// the start for the next time.
CString askForFile() {
    KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    CFileDialog dialog(FALSE, "tga", nullptr, OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, "TGA Files|*.tga||");
    dialog.m_ofn.lpstrInitialDir = preferences.getTextureDirectory();
    if (dialog.DoModal() != IDOK) return {};
    preferences.setTextureDirectory(getDirectoryFromPath(dialog.GetPathName()));
    return dialog.GetPathName();
}

} // namespace

bool KV_GenerateCubeMapCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->getRenderingContext() && document->accessSelection()->getCount() == 1;
}

KV_CommandResult KV_GenerateCubeMapCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    CWinApp& app = *MFC_KavroApp::getInstance();
    CString last;
    // Without a stored size this becomes "-1", which matches none of the choices.
    last.Format("%d", app.GetProfileInt(section, entry, -1));
    MFC_TextSelDlg sizes("Cube map size", "Select Size");
    sizes.setChoices({"32", "64", "128", "256", "512"}, last, false);
    if (sizes.DoModal() != IDOK) return KV_NOT_EXECUTED;
    const int size = std::atoi(sizes.getSelection());

    POSITION position = document.GetFirstViewPosition();
    CRect area;
    document.GetNextView(position)->GetClientRect(&area);
    // Faces are taken from what the view draws, so it must be at least as large as one. A view of
    // 600 by 400 allows 256 but not 512, as 400 is less.
    if (area.Width() < size || area.Height() < size) {
        AfxMessageBox("Window size is too small!", MB_ICONSTOP);
        return KV_NOT_EXECUTED;
    }
    const CString path = askForFile();
    if (path.IsEmpty()) return KV_NOT_EXECUTED;
    // Stored after both dialogs were confirmed, so a cancelled run leaves the last size as it was.
    app.WriteProfileInt(section, entry, size);

    constexpr auto quarter = static_cast<float>(std::numbers::pi / 2);
    // Pitch and yaw in radians, in the order of the squares from left to right. With a view of 90
    // degrees the four yaws close the circle, and the two pitches add the views straight up and
    // down.
    constexpr float angles[][2] = {{0, quarter}, {0, -quarter}, {-quarter, 0},
                                   {quarter, 0}, {0, 0},        {0, 2 * quarter}};
    // With a size of 128 the picture is 768 by 128, and the face with index 3 starts at x = 384.
    G_Image map(6 * size, size), face;
    CubeView view(document, document.accessSelection()->getEntities().front()->getWorldPosition());
    for (int i = 0; i < 6; ++i) {
        // Leaves before the save, so no incomplete picture is written.
        if (!view.draw(angles[i][0], angles[i][1], size, face)) return KV_NOT_EXECUTED;
        map.copy(face, i * size, 0);
    }
    map.save(path);
    return KV_DONE;
}
