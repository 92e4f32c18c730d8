/*
 * Makes the icons, the toolbar's template and the mouse pointers, and files them by number in the
 * resource tables. Apart from the main frame's icon, which is loaded from `:/kavro.svg`, they are
 * drawn from SVG shapes written out here. `KV_addPictures` is the way in and ends with the
 * pointers. A pointer's shapes go through `outlined` for their dark edge and then through
 * `pointer`, which paints them into an image.
 */
#include "kavro/framework/Pictures.h"

#include "kavro/framework/Resources.h"
#include "platform/windows/CursorPicture.h"
#include "platform/windows/Resource.h"
#include "platform/windows/SvgIcon.h"
#include "platform/windows/ToolBarTemplate.h"

#include <QGuiApplication>
#include <QPainter>
#include <QSvgRenderer>
#include <string>

namespace {

// Lines that are seen on every background: white with a dark edge.
std::string outlined(const std::string& shapes) {
    // The same shapes are drawn twice, and the order matters: the white line of 1.6 lies on the
    // black one of 3.6 and leaves an edge of 1 on each side. Shapes with a stroke of their own
    // would override both.
    return "<g fill=\"none\" stroke-linejoin=\"round\" stroke-linecap=\"round\"><g stroke=\"#000\" "
           "stroke-width=\"3.6\">" +
           shapes + "</g><g stroke=\"#fff\" stroke-width=\"1.6\">" + shapes + "</g></g>";
}

// A pointer of 32 by 32, as sharp as the sharpest screen.
CursorPicture pointer(const std::string& shapes, CPoint hotSpot) {
    // Without an application the density is 1. At 1.5 the image gets 48 by 48 pixels.
    const qreal density = qGuiApp ? qGuiApp->devicePixelRatio() : 1;
    const int size = qRound(32 * density);
    CursorPicture picture{QImage(size, size, QImage::Format_ARGB32_Premultiplied), hotSpot};
    picture.image.fill(Qt::transparent);
    QPainter painter(&picture.image);
    QSvgRenderer(svgPicture(32, shapes)).render(&painter);
    painter.end();
    // Set after the painting, this makes the image count as 32 by 32 again, however many pixels it
    // has. The hot spot is passed on in those same units and is not scaled here.
    picture.image.setDevicePixelRatio(density);
    return picture;
}

// It brings its own fill and edge, so it stays outside of `outlined`. Its tip at 1.5 goes with the
// hot spot {1, 1}.
constexpr char arrow[] = "<path d=\"M1.5 1.5v17l4.2-3.8 2.8 6.4 3.2-1.4-2.8-6.2h5.6z\" fill=\"#fff\" "
                         "stroke=\"#000\" stroke-width=\"1.2\" stroke-linejoin=\"round\"/>";

// What a mode works on, beside the arrow.
constexpr struct {
    HCURSOR number;
    // They begin at 17 or further on, both across and down. Half of the dark line reaches back to
    // 15.2, just clear of the arrow, whose right corner ends at about 15.1 with its edge.
    const char* shapes;
} modes[] = {
    {207, "<path d=\"M23 17v11M17.500 22.500h11\"/>"},                              // build
    {208, "<path d=\"M17 17h12v12h-12zM21 17v12M25 17v12M17 21h12M17 25h12\"/>"},   // grid
    {209, "<path d=\"M17 20l6-3 6 3v6l-6 3-6-3zM17 20l6 3 6-3M23 23v6\"/>"},        // object
    {210, "<path d=\"M17 27l3-10 9 4-3 8z\"/>"},                                    // polygon
    {211, "<path d=\"M17 17h12v12h-12zM17 23h12M23 17v12M18 28l4-4M24 22l4-4\"/>"}, // texture
    {212, "<path d=\"M17 29h12M19 29v-12h8v12M24.500 23v.1\"/>"},                   // portal
};

// Precise work: the lines leave the place itself free.
constexpr char crossHair[] = "<path d=\"M16 3v9M16 20v9M3 16h9M20 16h9M16 16v.1\"/>";

void addPointers() {
    auto& pointers = resources<CursorPicture>();
    // The last line of the cross is only a tenth long. Its round ends make it a dot right on the
    // hot spot.
    pointers.add(213, pointer(outlined(crossHair), {16, 16}));
    for (const auto& mode : modes) pointers.add(mode.number, pointer(arrow + outlined(mode.shapes), {1, 1}));
    // Long work: an arc that runs around.
    constexpr HCURSOR firstFrame = 229;
    // 16 frames of 22.5 degrees make one full turn and take the numbers 229 to 244, which must
    // stay free of other pointers. The turn is around the hot spot, so that place stands still.
    // The two arcs lie half a turn apart, so frame 8 looks like frame 0.
    constexpr int frames = 16;
    for (int frame = 0; frame < frames; ++frame)
        pointers.add(firstFrame + static_cast<HCURSOR>(frame),
                     pointer("<g transform=\"rotate(" + std::to_string(frame * 22.5) + " 16 16)\">" +
                                 outlined("<path d=\"M16 5a11 11 0 0 1 11 11\"/>"
                                          "<path d=\"M16 27a11 11 0 0 1-11-11\"/>") +
                                 "</g>",
                             {16, 16}));
}

} // namespace

// The pointers are painted once, with the density of that moment, so the application must exist by
// then for them to be sharp on a dense screen.
void KV_addPictures() {
    constexpr char level[] = R"~(
        <path d="M3 .5h7l3.500 3.500v11.500H3z" fill="#fff" stroke="#5a6b78"/>
        <path d="M5 6l2 1.500v3.500L5 12.500zM11.500 6l-2 1.500v3.500l2 1.500z" fill="#5fa8cf"/>
        <path d="M5 12.500h6.500l-2-1.500H7z" fill="#d9a441"/>)~";
    resources<QIcon>().add(KV_ID_MAIN_FRAME, QIcon(":/kavro.svg"));
    resources<QIcon>().add(KV_ID_LEVEL_WINDOW, svgIcon(level));

    // The three buttons between the fields of the toolbar: only the pivot moves; faces that look away can be
    // picked; animations play.
    constexpr char pivot[] = R"~(<circle cx="8" cy="8" r="2.200" fill="#3b8fd0"/>
        <path d="M8 1v4M8 11v4M1 8h4M11 8h4" stroke="ink" stroke-width="1.500"/>)~";
    constexpr char culled[] = R"~(<path d="M6 2h8v8H6z" fill="#3b8fd0"/>
        <path d="M2 6h8v8H2z" fill="none" stroke="ink" stroke-width="1.500"/>)~";
    constexpr char animate[] = R"~(<path d="M4 2.500v11l9-5.500z" fill="ink"/>)~";
    // The entries stand in the order of the toolbar. Only the three buttons bring a picture.
    resources<ToolBarTemplate>().add(KV_ID_TOOLBAR, {{{KV_ID_RENDERING_MODE},
                                                      {},
                                                      {KV_ID_MODE_LABEL},
                                                      {},
                                                      {KV_ID_PIVOT_ONLY, svgIcon(pivot)},
                                                      {KV_ID_SELECT_CULLED, svgIcon(culled)},
                                                      {KV_ID_ANIMATE, svgIcon(animate)},
                                                      {KV_ID_STATE_TEXT}}});
    addPointers();
}
