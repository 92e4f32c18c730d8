/*
 * Draws the small pictures of the entity tree from SVG fragments and fills two image lists with
 * them. A fragment is chosen or put together as text, rendered into a transparent image by draw,
 * and appended to its list by add. Nothing stores which picture went where: the position in the
 * list is the only key, so the nesting and order of the loops in KV_drawEntityPictures fix the
 * numbers by which images are found. Changing a loop or the order of the enumeration shifts them.
 */
#include "kavro/panes/HierarchyView.h"
#include "platform/windows/SvgIcon.h"
#include "scenedoc/entities/EntityTypes.h"

#include <QPainter>
#include <QSvgRenderer>
#include <string>

namespace {

// In a field of 16 by 16.
const char* shapeOf(KV_EntityPicture picture) {
    // There is no default label, so compilers that check enumerations in a switch can point out a
    // picture without a case.
    switch (picture) {
    case KV_PICTURE_LEVEL:
        return R"~(<path d="M2 13V6l6-4 6 4v7z" fill="#7a93a5"/><path d="M6.500 13V9h3v4z" fill="#fff"/>)~";
    // Some path data runs over a line break inside the raw string. SVG reads that as white space
    // between numbers, so a break may stand between two values but not within one.
    case KV_PICTURE_ROOM:
        return R"~(<path d="M2 3h12v10H2z" fill="#a9d6ee" stroke="#24506e"/><path d="M2 3l4 3v4l-4 3M14 3l-4
            3v4l4 3M6 6h4v4H6z" fill="none" stroke="#24506e"/>)~";
    case KV_PICTURE_PREFAB_CONTENT:
        return R"~(<path d="M2 5h12v8H2z" fill="#e3b9d6" stroke="#8d3f73"/><path d="M2 5l2-3h8l2 3"
            fill="none" stroke="#8d3f73"/>)~";
    case KV_PICTURE_RADIOSITY_LIGHT:
        return R"~(<path d="M3 3h10v3H3z" fill="#f2c14e" stroke="#a07210"/><path d="M4 8l-1.500 5M8 8v5M12
            8l1.500 5" stroke="#d9a441" stroke-width="1.500"/>)~";
    case KV_PICTURE_POLYGON_GROUP:
        return R"~(<path d="M2 3h6v6H2z" fill="#8fc98f" stroke="#356b35"/><path d="M8 7h6v6H8z" fill="#c9e6c9"
            stroke="#356b35"/>)~";
    case KV_PICTURE_PORTAL:
        return R"~(<path d="M4 14V2h8v12" fill="#cfe3f5" stroke="#3b6ea0" stroke-width="1.500"/><circle
            cx="9.500" cy="8.500" r="1" fill="#3b6ea0"/>)~";
    // The same box as for KV_PICTURE_MESH, told apart by colour alone.
    case KV_PICTURE_PREFAB:
        return R"~(<path d="M2 5l6-3 6 3v6l-6 3-6-3z" fill="#c36eaa" stroke="#7d3a6a"/><path d="M2 5l6 3 6-3M8
            8v6" fill="none" stroke="#7d3a6a"/>)~";
    case KV_PICTURE_DYNAMIC_MESH:
        return R"~(<path d="M1.500 5l5-2.500 5 2.500v5l-5 2.500-5-2.500z" fill="#f0a868"
            stroke="#a0561a"/><path d="M12.500 13h-3M14 10.500l1 2.500-2.500 1" fill="none" stroke="#a0561a"
            stroke-width="1.500"/>)~";
    case KV_PICTURE_DYNAMIC_TRI_MESH:
        return R"~(<path d="M2 12l5-9 5 9z" fill="#f0a868" stroke="#a0561a"/><path d="M10 14h5l-2-2"
            fill="none" stroke="#a0561a" stroke-width="1.500"/>)~";
    case KV_PICTURE_FSM:
        return R"~(<circle cx="4" cy="8" r="2.500" fill="#b8a6e0" stroke="#5a3fa0"/><circle cx="12" cy="8"
            r="2.500" fill="#b8a6e0" stroke="#5a3fa0"/><path d="M6.500 8h3" stroke="#5a3fa0"
            stroke-width="1.500"/>)~";
    case KV_PICTURE_TRIGGER:
        return R"~(<circle cx="8" cy="8" r="6" fill="#bcdede" stroke="#206060"/><path d="M9 3.500L5.500 9H8l-1
            3.500L10.500 7H8z" fill="#206060"/>)~";
    // The bolt is that of KV_PICTURE_TRIGGER; only the shape around it differs.
    case KV_PICTURE_TRIGGER_MESH:
        return R"~(<path d="M2 2.500h12v11H2z" fill="#bcdede" stroke="#206060"/><path d="M9 3.500L5.500 9H8l-1
            3.500L10.500 7H8z" fill="#206060"/>)~";
    case KV_PICTURE_JUMPPOINT:
        return R"~(<path d="M2 13q6-14 11-3" fill="none" stroke="#4a7fb5" stroke-width="1.800"/><path d="M10
            9.500l3.500 2 1-4z" fill="#4a7fb5"/>)~";
    case KV_PICTURE_CHARACTER:
        return R"~(<circle cx="8" cy="4.500" r="2.800" fill="#d96a5a" stroke="#8d2f22"/><path d="M3 14q0-6
            5-6t5 6z" fill="#d96a5a" stroke="#8d2f22"/>)~";
    case KV_PICTURE_ITEM:
        return R"~(<path d="M2 5h12v8H2z" fill="#f5e27a" stroke="#94801a"/><path d="M6 5V3h4v2M8 7v4M6 9h4"
            fill="none" stroke="#94801a" stroke-width="1.300"/>)~";
    case KV_PICTURE_DYN_POINTLIGHT:
        return R"~(<circle cx="8" cy="8" r="3" fill="#f7d94c" stroke="#a07210"/><path d="M8 1v2.500M8
            12.500V15M1 8h2.500M12.500 8H15M3 3l1.800 1.800M11.200 11.200L13 13M13 3l-1.800 1.800M4.800
            11.200L3 13" stroke="#d9a441" stroke-width="1.300"/>)~";
    case KV_PICTURE_WAYPOINT:
        return R"~(<path d="M5 14V2l7 3-7 3" fill="#7fb56a" stroke="#3d6b2c" stroke-width="1.300"/>)~";
    case KV_PICTURE_MESH:
        return R"~(<path d="M2 5l6-3 6 3v6l-6 3-6-3z" fill="#c3ccd3" stroke="#55636e"/><path d="M2 5l6 3 6-3M8
            8v6" fill="none" stroke="#55636e"/>)~";
    case KV_PICTURE_TRI_MESH:
        return R"~(<path d="M2 13L8 2.500 14 13z" fill="#c3ccd3" stroke="#55636e"/><path d="M8 2.500V13"
            stroke="#55636e"/>)~";
    case KV_PICTURE_AI_NODE:
        return R"~(<circle cx="8" cy="8" r="5.500" fill="#dfeaf7" stroke="#3b6ea0"/><circle cx="8" cy="8"
            r="2" fill="#3b6ea0"/>)~";
    case KV_PICTURE_UNUSED:
        return R"~(<circle cx="8" cy="8" r="3" fill="#999"/>)~";
    case KV_PICTURE_FLARE:
        return R"~(<path d="M8 1l1.600 5.400L15 8l-5.400 1.600L8 15l-1.600-5.400L1 8l5.400-1.600z"
            fill="#f0e682" stroke="#94801a"/>)~";
    case KV_PICTURE_VOL_LIGHTING_BOX:
        return R"~(<path d="M2.500 2.500h11v11h-11z" fill="none" stroke="#a07210" stroke-dasharray="2
            1"/><circle cx="8" cy="8" r="2.500" fill="#f7d94c"/>)~";
    }
    // A value without a case still gets an image, an empty one, so the pictures after it keep
    // their places.
    return "";
}

QImage draw(int size, const std::string& content) {
    QImage image(size, size, QImage::Format_ARGB32_Premultiplied);
    // A new QImage has undefined pixels, so it must be cleared before anything is painted over it.
    image.fill(Qt::transparent);
    QPainter painter(&image);
    QSvgRenderer(svgPicture(size, content)).render(&painter);
    return image;
}

void add(CImageList& list, const QImage& image) {
    CBitmap bitmap;
    bitmap.image = image;
    list.Add(&bitmap);
}

} // namespace

// With N pictures, an image stands at its picture number, plus N if the entity is hidden, plus 2N
// if it is inside a closed prefab. Picture 3 is thus at 3, N + 3, 2N + 3 and 3N + 3.
void KV_drawEntityPictures(CImageList& pictures, CImageList& marks) {
    // The size must agree with the one passed to draw below. The opacity group closes before the
    // frame is added, so the badge of a closed prefab keeps its full strength on a faded picture.
    pictures.Create(16, 16);
    // All of them again for hidden entities, and both again inside of closed prefabs.
    for (const char* frame :
         {"", R"~(<path d="M10 10h6v6h-6z" fill="#8d3f73"/><path d="M11.500 13h3" stroke="#fff"/>)~"})
        for (const char* opacity : {"1", "0.35"})
            for (int picture = 0; picture < KV_EntityPictureCount; ++picture)
                add(pictures, draw(16, std::string("<g opacity=\"") + opacity + "\">" +
                                           shapeOf(KV_EntityPicture(picture)) + "</g>" + frame));

    // Left out of the game, and regrouped for export: by itself, or as a part of something that is.
    marks.Create(8, 8);
    // Both paths are left open at the end; one of the two endings below closes them, with or
    // without fading.
    const std::string out = R"~(<path d="M1 1l4 4M5 1l-4 4" stroke="#c03020" stroke-width="1.600")~";
    const std::string regrouped = R"~(<path d="M4 4.500h3.500v3H4z" fill="#2c7a3f")~";
    const std::string own = "/>", inherited = " opacity=\"0.4\"/>";
    // The mark at 3 * second + first combines both: 0 is blank, 1 is left out by itself, 3 is
    // regrouped by itself, 5 is regrouped by itself and left out through a parent, and 8 has both
    // inherited. These nine fit into the four bits a tree item has for its state image.
    for (const std::string& second : {std::string(), regrouped + own, regrouped + inherited})
        for (const std::string& first : {std::string(), out + own, out + inherited})
            add(marks, draw(8, first + second));
}
