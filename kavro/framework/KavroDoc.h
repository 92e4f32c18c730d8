#pragma once

#include "kavro/framework/UndoStack.h"
#include "outside/maths/Vector3.h"
#include "platform/services/Files.h"
#include "platform/windows/Document.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/HostInterfaces.h"
#include "scenedoc/entities/Reference.h"

#include <memory>
#include <vector>

class KV_Edge;
class KV_Grid;
class KV_LevelEntityPortal;
class KV_MaterialController;
class KV_PrefabUpdater;
class KV_RenderingContext;
class KV_TMTriangle;
class KV_Vertex;

// What lies under the mouse. Modes and commands work on it; it is forgotten whenever the level changes.
struct KV_ActivePick {
    KV_LevelEntity* entity = nullptr;
    KV_Polygon* polygon = nullptr;
    KV_Edge* edge = nullptr;
    // In a closed prefab `entity` is the prefab; these name what was hit inside of it.
    KV_Polygon* secondPolygon = nullptr;
    KV_Edge* secondEdge = nullptr;
    KV_LevelEntity* portalEntity = nullptr;
    KV_TMTriangle* triangle = nullptr;
    KV_Vertex* vertices[2] = {}; // the ends of the edge
    int pickElement = 0;         // which of them lies nearer
    bool hit = false;            // `point` is valid
    M_Vector3d point;            // in the world

    // A command may show a message, and with it the view, when part of this is gone already.
    bool isAlive() const;
    KV_Reference<KV_LevelEntity> livingEntity, livingPortal;
    KV_Reference<KV_Polygon> livingPolygon;
};

// The editor's side of an open level: the level with its undo stack, its grid and what is picked. One at a
// time.
class MFC_KavroDoc : public CDocument {
    DECLARE_DYNCREATE(MFC_KavroDoc)
    DECLARE_MESSAGE_MAP()

public:
    MFC_KavroDoc();
    ~MFC_KavroDoc() override;

    static MFC_KavroDoc* getActive() { return sm_active; } // null when no document is open
    static KV_Document* getActiveLevelDocument() { return sm_active ? sm_active->getDocument() : nullptr; }

    BOOL OnNewDocument() override;
    BOOL OnOpenDocument(const char* path) override;
    BOOL OnSaveDocument(const char* path) override;
    void OnCloseDocument() override;
    void SetPathName(const char* path, BOOL addToRecentFiles = TRUE) override;
    BOOL DoSave(const char* path, BOOL replace = TRUE) override;
    BOOL DoFileSave() override;
    // The level file alone: undo history, folders and the document's own name stay. False when the file was
    // not written; the user has been told.
    bool writeAutosave(const CString& path);

    // --- the level
    KV_Document* getDocument() const { return m_level.get(); }
    const KV_KavroLevel* getLevel() const { return m_level->getLevel(); }
    KV_KavroLevel* accessLevel() const { return m_level->accessLevel(); }
    const KV_Camera* getCamera() const { return m_level->getKVCamera(); }
    KV_Camera* accessCamera() const { return m_level->accessKVCamera(); }
    const KV_DocumentPreferences* getPreferences() const { return m_level->getPreferences(); }
    KV_DocumentPreferences* accessPreferences() const { return m_level->accessPreferences(); }
    const KV_MaterialWrapper* getMaterials() const { return m_level->getMaterials(); }
    KV_MaterialWrapper* accessMaterials() const { return m_level->accessMaterials(); }
    const KV_TextureList* getTextures() const { return m_level->getTextures(); }
    KV_TextureList* accessTextures() const { return m_level->accessTextures(); }
    KV_LightmapPoolInterface* accessLightmaps() const { return m_level->accessLightmaps(); }
    KV_Selection* accessSelection() const { return m_level->accessSelection(); }
    bool getAutoSelectChildren() const { return m_level->getAutoSelectChildren(); }
    void setAutoSelectChildren(bool select) { m_level->setAutoSelectChildren(select); }

    // --- what the editor keeps for it
    KV_UndoStack* getUndoStack() { return &m_undoStack; }
    KV_Grid* getGrid() const { return m_grid.get(); }
    KV_RenderingContext* getRenderingContext() const { return m_renderingContext; } // null without a view
    void setRenderingContext(KV_RenderingContext* context) { m_renderingContext = context; }
    KV_MaterialController* getMaterialController() const { return m_materialController.get(); }
    KV_PrefabUpdater* getPrefabState() const { return m_prefabState.get(); }
    bool isAutosavePending() const { return m_autosavePending; }
    void setAutosavePending(bool pending) { m_autosavePending = pending; }
    void markChanged() { // after an edit
        SetModifiedFlag(TRUE);
        setAutosavePending(true);
        ++m_changeCount;
    }
    unsigned getChangeCount() const { return m_changeCount; }
    void setAnimationPlaying(bool playing) { m_animationPlaying = playing; }
    void setRenderingMode(e_RenderingMode mode);

    // --- observers
    void addDocObserver(KV_DocObserver* observer);
    void removeDocObserver(KV_DocObserver* observer);
    void notifyDocumentChanged(KV_DocObserver* sender); // another document is the active one
    void notifyDocObservers(KV_DocObserver* sender);    // this one has changed; what was picked is forgotten
    // Tells those of the level, if it has changed, and those of the selection, if that has. Commands and
    // clicks of tools end so by themselves.
    void endStep(bool isLevelChanged);

    // --- what is picked
    const KV_ActivePick& getActivePick() const { return m_pick; }
    KV_LevelEntity* getActiveEntity() const { return m_pick.entity; }
    KV_Polygon* getActivePolygon() const { return m_pick.polygon; }
    KV_Edge* getActiveEdge() const { return m_pick.edge; }
    KV_Polygon* getActiveSecondaryPolygon() const { return m_pick.secondPolygon; }
    KV_Edge* getActiveField6() const { return m_pick.secondEdge; }
    KV_LevelEntity* getActivePortalEntity() const { return m_pick.portalEntity; }
    KV_TMTriangle* getActiveTriMeshTriangle() const { return m_pick.triangle; }
    const M_Vector3d* getActiveVertex() const { return m_pick.hit ? &m_pick.point : nullptr; }
    KV_Vertex* getActiveVertexPair(KV_Vertex*& second) const {
        second = m_pick.vertices[1];
        return m_pick.vertices[0];
    }
    int getActivePickElement() const { return m_pick.pickElement; }
    void clearActive(bool notify); // with `notify` the view forgets its rooms as well
    void pickActiveElement();      // what lies under the grid's mouse point now

    // Reports of the level's state machines, which may be long.
    void reportInvalidFSMs(const CString& text);

    static void stepBusyCursor();

protected:
    void OnFileSave();

private:
    void writeLevel(const char* path);
    bool hasDiskSpace(const char* path) const;
    void writeStatistics(const CString& folder);

    static MFC_KavroDoc* sm_active;

    std::vector<KV_DocObserver*> m_observers;
    std::unique_ptr<KV_Document> m_level;
    KV_UndoStack m_undoStack; // before the level goes
    std::unique_ptr<KV_Grid> m_grid;
    std::shared_ptr<KV_MaterialController> m_materialController;
    std::shared_ptr<KV_PrefabUpdater> m_prefabState;
    KV_RenderingContext* m_renderingContext = nullptr;
    KV_ActivePick m_pick;
    bool m_animationPlaying = false, m_autosavePending = false;
    unsigned m_changeCount = 0;
    platform::FileStamp m_savedFile; // as this editor has read or written it
};
