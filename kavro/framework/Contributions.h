#pragma once

#include "kavro/framework/Command.h"

#include <functional>
#include <map>
#include <memory>
#include <string>

class CSizingControlBar;
struct CRuntimeClass;
class KV_KavroView;
class KV_MaterialController;
class KV_Mode;
class KV_PrefabUpdater;
class MFC_KavroDoc;
class MFC_MainFrame;

// What the folders of the editor hand in before it starts, so that the framework needs to include none of
// them. Each has a function that AllFolders.h calls:
//
//     void addGridCommands(KV_Contributions& to) {
//         to.addCommand<KV_ResetGridCommand>();
//         to.addCommand<KV_RotateGridCommand, int>();
//     }
//
// The command table asks for classes by their names. What nobody hands in gets no key and no menu entry.
class KV_Contributions {
public:
    static KV_Contributions& instance();

    // A command made without arguments, with one or with two. Sub modes are commands too.
    template <class Command, class... Arguments> void addCommand() {
        m_commands[KV_className(typeid(Command))] = [](int first, int second) -> KV_Command* {
            (void)first, (void)second;
            if constexpr (sizeof...(Arguments) == 0)
                return R_new<Command>();
            else if constexpr (sizeof...(Arguments) == 1)
                return R_new<Command>(static_cast<Arguments>(first)...);
            else
                return R_new<Command>(first, second);
        };
    }
    template <class Mode> void addMode() {
        m_modes[KV_className(typeid(Mode))] = []() -> KV_Mode* { return R_new<Mode>(); };
    }
    // Null when nobody handed it in.
    KV_Command* makeCommand(const std::string& className, int first = 0, int second = 0) const;
    KV_Mode* makeMode(const std::string& className) const;

    // The panes beside the views; the frame docks them. Null while there are none.
    std::function<CSizingControlBar*(MFC_MainFrame*)> makeHierarchyPane, makeMaterialPane;
    // The windows in which the curves of animations are edited.
    CRuntimeClass *graphFrame = nullptr, *graphView = nullptr;
    // What a document keeps for the material and the prefab commands.
    std::function<std::shared_ptr<KV_MaterialController>(MFC_KavroDoc*)> makeMaterialController;
    std::function<std::shared_ptr<KV_PrefabUpdater>(MFC_KavroDoc*)> makePrefabState;
    // The file dialogs and checks around a level that lie further down run by name: see
    // KV_ModeMgr::executeCommand.

private:
    std::map<std::string, std::function<KV_Command*(int, int)>> m_commands;
    std::map<std::string, std::function<KV_Mode*()>> m_modes;
};
