/*
 * Declares abstract classes through which the level library reaches its host without knowing the
 * host's types. KV_Scenedoc keeps the hierarchy manager and the renderer factory as plain pointers
 * that start as null, so they must be tested before use. KV_Selection keeps a list of plain
 * observer pointers, so an observer has to unregister before it is destroyed.
 */
#pragma once

class KV_Document;
class KV_LevelEntity;
class MFC_KavroDoc;

// What the level library calls and its host, the level editor, implements. All of it may be absent.

class KV_DocObserver {
public:
    virtual ~KV_DocObserver() = default;
    virtual void documentChangedNotification(MFC_KavroDoc* editorDocument, KV_Document* document,
                                             KV_DocObserver* sender) = 0;
    virtual void documentUpdatedNotification(KV_DocObserver* sender) = 0;
};

class KV_SelectionObserver {
public:
    virtual ~KV_SelectionObserver() = default;
    // The sender is passed on as given and is called too if it is registered; comparing it with
    // `this` lets an observer skip its own change. Do not register or unregister in here, as
    // KV_Selection is walking its list.
    virtual void selectionChangedNotification(KV_SelectionObserver* sender) = 0;
};

// Hears of every change of the tree, after it has happened.
class KV_HierarchyManagerInterface {
public:
    virtual ~KV_HierarchyManagerInterface() = default;
    virtual void entityRemovedNotification(KV_LevelEntity* child) = 0;
    virtual void entityAddedNotification(KV_LevelEntity* child) = 0;
};

// Draws one entity and belongs to it.
class KV_EntityRendererInterface {
public:
    virtual ~KV_EntityRendererInterface() = default;
    virtual bool isVisible() = 0;
    virtual void renderOpaque() = 0;
    virtual void renderTranslucent() = 0;
    virtual void setMarked(bool marked) = 0;
    virtual bool isMarked() const = 0;
};

// Each method takes the base type, so the compiler does not check that the entity fits the
// renderer asked for.
class KV_EntityRendererFactory {
public:
    virtual ~KV_EntityRendererFactory() = default;
    virtual KV_EntityRendererInterface* createVolLightingBoxRenderer(KV_LevelEntity* entity) = 0;
    virtual KV_EntityRendererInterface* createSpotLightRenderer(KV_LevelEntity* entity) = 0;
    virtual KV_EntityRendererInterface* createTriMeshRenderer(KV_LevelEntity* entity) = 0;
    virtual KV_EntityRendererInterface* createPrefabContentRenderer(KV_LevelEntity* entity) = 0;
    virtual KV_EntityRendererInterface* createPortalRenderer(KV_LevelEntity* entity) = 0;
    virtual KV_EntityRendererInterface* createSphereRenderer(KV_LevelEntity* entity) = 0;
    virtual KV_EntityRendererInterface* createDynPointLightRenderer(KV_LevelEntity* entity) = 0;
    virtual KV_EntityRendererInterface* createMeshRenderer(KV_LevelEntity* entity) = 0;
    virtual KV_EntityRendererInterface* createLevelRenderer(KV_LevelEntity* entity) = 0;
};
