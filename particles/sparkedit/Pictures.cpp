/*
 * Registers the pictures of the program: an icon for each kind of window named here, and the
 * buttons of the main toolbar. The small drawings are pieces of SVG text that svgIcon turns into
 * icons; the results go into shared stores under the ids of the windows they are for.
 */
#include "particles/sparkedit/Commands.h"
#include "particles/sparkedit/EditorApp.h"
#include "particles/sparkedit/Resources.h"
#include "platform/windows/Messages.h"
#include "platform/windows/Resource.h"
#include "platform/windows/SvgIcon.h"
#include "platform/windows/ToolBarTemplate.h"

void PSE_addPictures() {
    // The drawings fit a square of 16 units with its centre at 8,8. Later shapes cover earlier
    // ones, so the circles must go from large to small: radius 6.5, then 4, then 1.8.
    constexpr char particle[] = R"~(<circle cx="8" cy="8" r="6.500" fill="#ff8a1f" opacity=".4"/>
        <circle cx="8" cy="8" r="4" fill="#ffb347"/><circle cx="8" cy="8" r="1.800" fill="#fff2c0"/>)~";
    // The jets mirror each other about x = 8. The left one runs from 5.5,8.8 to 3,5.3, just short
    // of its spark at 2.5,3.8; the right one ends at 13,5.3 below 13.5,3.8. A jet and its spark
    // have to be moved together.
    constexpr char emitter[] = R"~(<path d="M5 15l1-5h4l1 5z" fill="#5fa8cf"/>
        <path d="M8 8.500v-4M5.500 8.800l-2.500-3.500M10.500 8.800l2.500-3.500" stroke="#ff8a1f" stroke-width="1.500"/>
        <g fill="#ffb347"><circle cx="8" cy="2.500" r="1.300"/><circle cx="2.500" cy="3.800" r="1.200"/>
        <circle cx="13.500" cy="3.800" r="1.200"/></g>)~";
    // In SVG y grows downwards, so the curve climbs from 11.5 to its highest point at 3. The
    // colour "ink" is no SVG name and relies on svgIcon to replace it.
    constexpr char curve[] =
        R"~(<path d="M2 1.500v12.500h12.500" fill="none" stroke="ink" stroke-width="1.200"/>
        <path d="M3 11.500L6 5L10 9L14 3" fill="none" stroke="#ff8a1f" stroke-width="1.600"/>)~";
    auto& icons = resources<QIcon>();
    // These two come from a whole SVG file in the Qt resources and not from a piece of text, so
    // they do not pass through svgIcon.
    icons.add(CEditorApp::MAIN_FRAME, QIcon(":/sparkedit.svg"));
    icons.add(CEditorApp::MAIN_PAGE_ID, QIcon(":/sparkedit.svg"));
    icons.add(CEditorApp::PARTICLE_PAGE_ID, svgIcon(particle));
    icons.add(CEditorApp::EMITTER_PAGE_ID, svgIcon(emitter));
    icons.add(CEditorApp::GRAPH_ID, svgIcon(curve));

    // The outline cuts the corner from 9.5,1.5 to 12.5,4.5, and the fold joins the same two
    // points, so both paths change together.
    constexpr char sheet[] = R"~(<path d="M3.500 1.500h6l3 3v10h-9z" fill="#fff" stroke="#5a6b78"/>
        <path d="M9.500 1.500v3h3" fill="none" stroke="#5a6b78"/>)~";
    // The back closes with a slanting line from 13.5,7 to 1.5,13.5. The front flap hides it and
    // must therefore stay second.
    constexpr char folder[] =
        R"~(<path d="M1.500 13.500v-10.500h5l1.500 2h5.500v2" fill="#e0ac4c" stroke="#8a6a2a"/>
        <path d="M1.500 13.500l2.500-6.500h11l-2.500 6.500z" fill="#f4cf7d" stroke="#8a6a2a"/>)~";
    constexpr char disk[] = R"~(<path d="M1.500 1.500h11l2 2v11h-13z" fill="#3b8fd0" stroke="#24506e"/>
        <path d="M4 1.500h7v4.500h-7zM3.500 9h9v5.500h-9z" fill="#fff"/>)~";
    // This and the next are mirror images about x = 8: the stem starts at 4 here and at 12 there.
    // The arc's last flag changes from 1 to 0 as well, or it would bulge the wrong way.
    constexpr char back[] =
        R"~(<path d="M4 6h6a3.500 3.500 0 0 1 0 7h-4" fill="none" stroke="ink" stroke-width="1.700"/>
        <path d="M6.500 2l-5 4 5 4z" fill="ink"/>)~";
    constexpr char forth[] =
        R"~(<path d="M12 6h-6a3.500 3.500 0 0 0 0 7h4" fill="none" stroke="ink" stroke-width="1.700"/>
        <path d="M9.500 2l5 4-5 4z" fill="ink"/>)~";
    // The second sheet lies 5 to the right and 3 down, and its white fill covers the corner of the
    // first.
    constexpr char copy[] = R"~(<path d="M1.500 1.500h8v10h-8z" fill="#fff" stroke="#5a6b78"/>
        <path d="M6.500 4.500h8v10h-8z" fill="#fff" stroke="#5a6b78"/>
        <path d="M8.500 7.500h4M8.500 9.500h4M8.500 11.500h4" stroke="#5fa8cf"/>)~";
    constexpr char paste[] = R"~(<path d="M1.500 2.500h10v12h-10z" fill="#d9a441" stroke="#8a6a2a"/>
        <path d="M4 1h5v3h-5z" fill="#8a6a2a"/><path d="M6.500 6.500h8v8h-8z" fill="#fff" stroke="#5a6b78"/>)~";
    // From 4,2 down to 4,14, then to the tip at 13.5,8, halfway between the two.
    constexpr char run[] = R"~(<path d="M4 2v12l9.500-6z" fill="#2f9e44"/>)~";
    // The bars span 3.5 to 7 and 9 to 12.5, which leaves the gap centred on 8.
    constexpr char pause[] =
        R"~(<path d="M3.500 2.500h3.500v11h-3.500zM9 2.500h3.500v11h-3.500z" fill="ink"/>)~";
    constexpr char stop[] = R"~(<path d="M3 3h10v10h-10z" fill="#c92a2a"/>)~";
    constexpr char help[] = R"~(<circle cx="8" cy="8" r="7" fill="#3b8fd0"/>
        <path d="M5.500 6.200a2.500 2.500 0 1 1 3.700 2.200q-1.200.7-1.200 1.900" fill="none" stroke="#fff" stroke-width="1.600"/>
        <circle cx="8" cy="12.300" r="1" fill="#fff"/>)~";
    // The buttons stand in the order of this list, with empty entries between the groups. Each
    // holds its command id beside its picture, so an entry can be moved as a whole. Undo and redo
    // use the same ids that the main window sends for Ctrl+Z and Ctrl+Y.
    resources<ToolBarTemplate>().add(CEditorApp::MAIN_FRAME, {{{ID_FILE_NEW, svgIcon(sheet)},
                                                               {ID_FILE_OPEN, svgIcon(folder)},
                                                               {ID_FILE_SAVE, svgIcon(disk)},
                                                               {},
                                                               {ID_EDIT_UNDO, svgIcon(back)},
                                                               {ID_EDIT_REDO, svgIcon(forth)},
                                                               {},
                                                               {ID_EDIT_COPY, svgIcon(copy)},
                                                               {ID_EDIT_PASTE, svgIcon(paste)},
                                                               {},
                                                               {PSE_PREVIEW_RUN, svgIcon(run)},
                                                               {PSE_PREVIEW_PAUSE, svgIcon(pause)},
                                                               {PSE_PREVIEW_STOP, svgIcon(stop)},
                                                               {},
                                                               {PSE_HELP, svgIcon(help)}}});
}
