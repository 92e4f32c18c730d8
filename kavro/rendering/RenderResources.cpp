/*
 * Makes and releases what a rendering context draws with. createResources makes the device first,
 * then textures, font and material states, and last the helpers of createDeviceObjects. Those
 * helpers form a group of their own, so that they can be dropped and made again while textures and
 * font stay. releaseResources takes everything down in an order that leaves the device until last.
 */
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SceneView.h"
#include "kavro/framework/SystemPreferences.h"
#include "kavro/rendering/MeshRenderer.h"
#include "kavro/rendering/Primitives.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "render/drawkit/Font.h"
#include "render/drawkit/LineRenderer.h"
#include "render/drawkit/TextRenderer.h"
#include "render/dxshim/Direct3D.h"
#include "render/dxshim/Texture.h"
#include "scenedoc/materials/IconImage.h"
#include "scenedoc/materials/RenderTexture.h"

KV_RenderingContext* KV_RenderingContext::sm_current = nullptr;

// No device is made yet. The context constructed last becomes the current one.
KV_RenderingContext::KV_RenderingContext(MFC_SceneView* view) : m_view(view), m_frames(view) {
    m_rendererQueue.reserve(1024);
    sm_current = this;
}

KV_RenderingContext::~KV_RenderingContext() {
    releaseResources();
    // A newer context may have taken over as the current one, and must then stay.
    if (sm_current == this) sm_current = nullptr;
}

static G_Image plainImage(int size, const G_Color& colour) {
    return createChequeredImage(size, colour, colour);
}

// Nobody else would tell a designer with a slow view that the card in their machine is not used.
static void tellWhenProcessorDraws(const D::Direct3D& direct3D) {
    static bool told = false;
    D3DCAPS9 caps;
    // The order matters: caps holds something to read only after GetDeviceCaps has succeeded. If
    // the query fails, nothing is said.
    if (told || FAILED(direct3D.getD3D()->GetDeviceCaps(D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, &caps)) ||
        caps.DevCaps & D3DDEVCAPS_HWRASTERIZATION)
        return;
    told = true;
    KV_OutputWindowController::instance().print("The processor draws the views, since no graphics card can "
                                                "be used. Large levels are slow to move in.");
}

void KV_RenderingContext::createResources() {
    // There is one device for the program: other views share it while they live.
    m_direct3D = std::make_unique<D::Direct3D>();
    // The device gets the largest picture that a view shows, not the present size of this view.
    m_direct3D->createDevice(m_view->GetSafeHwnd(), Width, Height, D::Direct3D::Windowed);
    tellWhenProcessorDraws(*m_direct3D);
    // Comes before the first texture below, so that the factory is there when textures are made.
    KV_RenderTexture::setFactory(D::createTexture);

    const std::string images = platform::storedName(platform::programFolder() + "/Images/");
    m_crossHair = std::make_unique<KV_RenderTexture>(images + "crosshair.tga", images + "crosshair.tga");
    m_exit = std::make_unique<KV_RenderTexture>(images + "exit.jpg", images + "exitalpha.tga");
    m_spectrum = std::make_unique<KV_RenderTexture>(images + "lightmap_spectrum_slide.tga", "");

    m_checker =
        std::make_unique<KV_RenderTexture>(createChequeredImage(16, {128, 128, 128}, {64, 64, 64}), true);
    m_blank = std::make_unique<KV_RenderTexture>(plainImage(32, {0, 0, 0, 0}), true);
    m_grey = std::make_unique<KV_RenderTexture>(plainImage(32, {128, 128, 128, 0}), true);
    // Differs from m_grey in its alpha alone, 255 instead of 0.
    m_opaqueGrey = std::make_unique<KV_RenderTexture>(plainImage(32, {128, 128, 128, 255}), true);
    m_tinted = std::make_unique<KV_RenderTexture>(plainImage(32, {64, 128, 128, 0}), true);

    // A view without a document still gets the rest. The two images are set before the thumbnails
    // are remade, and observers are told once those are ready.
    if (MFC_KavroDoc* const document = m_view->getKavroDoc()) {
        document->accessTextures()->setCrossHairImage(
            std::make_shared<G_Image>((images + "crosshair.tga").c_str()));
        document->accessTextures()->setAnimationImage(
            std::make_shared<G_Image>((images + "animatedtexture.tga").c_str()));
        // By now the pane has drawn the materials without these marks.
        for (KV_MaterialsCategory& category : document->accessMaterials()->categories())
            for (KV_Material* material : category.accessList()) material->createThumbnail();
        document->notifyDocObservers(nullptr);
    }
    m_font = std::make_unique<R::Font>(images + "fixedsys.pcx", images + "fixedsys.tga");
    for (int kind = 0; kind < KV_SurfaceKindCount; ++kind)
        m_materialStates[std::size_t(kind)] = KV_MaterialState(KV_SurfaceKind(kind));
    createDeviceObjects();
    // Set last: an exception on the way here leaves it false.
    m_resourcesCreated = true;
}

void KV_RenderingContext::createDeviceObjects() {
    m_lines = std::make_unique<R::LineRenderer>();
    m_text = std::make_unique<R::TextRenderer>();
    // The text renderer gets a bare pointer, and the context keeps the font. The font must
    // therefore exist before this runs and outlive m_text.
    m_text->setFont(m_font.get());
    m_sphere = std::make_unique<KV_PrimitiveMesh>(KV_PrimitiveMesh::sphere(12, 8));
    m_cone = std::make_unique<KV_PrimitiveMesh>(KV_PrimitiveMesh::cone(8));
    m_cube = std::make_unique<KV_PrimitiveMesh>(KV_PrimitiveMesh::cube());
    m_sprites = std::make_unique<KV_SpriteBatch>();
    m_markers = std::make_unique<KV_MarkerMesh>();
}

// Releasing twice does no harm, since resetting an empty pointer does nothing.
void KV_RenderingContext::releaseDeviceObjects() {
    m_cube.reset();
    m_cone.reset();
    m_sphere.reset();
    m_sprites.reset();
    m_markers.reset();
    m_lines.reset();
    m_text.reset();
}

void KV_RenderingContext::releaseResources() {
    m_resourcesCreated = m_deviceLost = false;
    releaseDeviceObjects();
    // A texture added to the class belongs in this list too, or it would outlive the device, which
    // goes below.
    for (auto* texture :
         {&m_checker, &m_exit, &m_blank, &m_grey, &m_opaqueGrey, &m_tinted, &m_spectrum, &m_crossHair})
        texture->reset();
    // By now m_text, which was given this font, is gone.
    m_font.reset();
    m_direct3D.reset();
}
