#pragma once

#include "kavro/framework/DriverSettings.h"
#include "kavro/framework/SystemPreferences.h"
#include "platform/windows/App.h"
#include "scenedoc/entities/Reference.h"

#include <memory>

class CMultiDocTemplate;
class KV_MeshAnimation;
class KV_LevelEntity;
class KV_SharedDB;
class MFC_KavroDoc;
class MFC_SceneView;

// The level editor.
class MFC_KavroApp : public CWinApp {
    DECLARE_MESSAGE_MAP()

public:
    static constexpr int BuildNumber = 103;

    MFC_KavroApp();
    ~MFC_KavroApp() override;

    static MFC_KavroApp* getInstance(); // null in a program without one
    static CString getBuildText();      // " 2.0 build 103"

    BOOL InitInstance() override;
    int ExitInstance() override;
    BOOL OnIdle(LONG count) override;
    void OnFileOpen() override;
    void AddToRecentFileList(const char* path) override;

    bool isReady() const { return m_ready; } // InitInstance has ended
    // In a program without an application those of a new user.
    static KV_SystemPreferences& accessPreferences();
    KV_Q7_Driver_Settings* getDriverSettings() { return &m_driverSettings; }
    // Makes the windows in which the curves of animations are edited; null when nobody handed them in.
    CMultiDocTemplate* getGraphTemplate() const { return m_graphTemplate.get(); }

    // As its files are now. Null when it cannot be loaded; the user has been told.
    KV_SharedDB* loadSharedDatabase();
    // Reads it again when its files have changed. Before anything comes in that somebody else may have saved,
    // before the user names something of it, and before a level goes to the game, which reads the new one.
    void updateSharedDatabase();
    // Opens that of the preferences in place of the present one, which stays when the answer is false.
    static bool replaceSharedDatabase();
    bool reportRemaps(); // which names of the database were replaced since the last time; false: none
    void chooseDatabaseFor(const char* level); // before it is opened; null: a new one
    void keepSharedDatabase();
    // Begins the next dialog for levels where the user last had one of this name.
    void returnToFolderOf(const CString& level);

    // Plays an animation of an entity in a view; all null ends it.
    void startAnimation(KV_MeshAnimation* animation, KV_LevelEntity* entity, MFC_SceneView* view,
                        MFC_KavroDoc* document);
    KV_MeshAnimation* getPlayingAnimation() const { return m_animatedEntity ? m_animation.get() : nullptr; }
    KV_LevelEntity* getPlayingEntity() const { return m_animatedEntity; }

protected:
    void OnAppAbout();
    void OnUpdateRecentFiles(CCmdUI* ui);

private:
    BOOL openFirstDocument(); // what the command line asks for, or the sample level for a new user

    KV_Q7_Driver_Settings m_driverSettings;
    KV_SystemPreferences m_preferences;
    std::unique_ptr<CMultiDocTemplate> m_graphTemplate;
    KV_Reference<KV_MeshAnimation> m_animation; // undo may free it
    KV_Reference<KV_LevelEntity> m_animatedEntity;
    MFC_SceneView* m_animationView = nullptr;
    MFC_KavroDoc* m_animationDocument = nullptr;
    bool m_ready = false;
};
