#pragma once

#include "kavro/framework/Command.h"
#include "platform/windows/Rect.h"
#include "scenedoc/document/HostInterfaces.h"
#include "scenedoc/entities/Reference.h"

#include <vector>

class MFC_HierarchyTree;
class MFC_HierarchyView;
class MFC_KavroDoc;

// Keeps the entity tree in step with the open document, and does what is asked for in the tree.
//
// An entity that leaves the level leaves the tree at once, since nobody knows how long it lives. New ones
// appear when the document says that a change is complete.
class KV_HierarchyController : public KV_DocObserver,
                               public KV_SelectionObserver,
                               public KV_HierarchyManagerInterface {
public:
    KV_HierarchyController(MFC_HierarchyView& view, MFC_HierarchyTree& tree);
    ~KV_HierarchyController() override;

    void attachDocument(MFC_KavroDoc* document);
    MFC_KavroDoc* getDocument() const { return m_document; } // null when none is shown

    // --- what it hears
    void documentChangedNotification(MFC_KavroDoc* editorDocument, KV_Document* document,
                                     KV_DocObserver* sender) override;
    void documentUpdatedNotification(KV_DocObserver* sender) override;
    void selectionChangedNotification(KV_SelectionObserver* sender) override;
    void entityRemovedNotification(KV_LevelEntity* entity) override;
    void entityAddedNotification(KV_LevelEntity* entity) override;

    // --- selection. The player is never selected in the tree. Changes are silent until notifySelection.
    void selectEntity(KV_LevelEntity* entity, bool withRules);
    void deselectEntity(KV_LevelEntity* entity, bool withRules);
    void clearSelection();
    void notifySelection();

    bool canDropSelectionOn(KV_LevelEntity* entity) const;
    void groupSelectionUnder(KV_LevelEntity* entity);

    // --- events, which the current mode may have bound to a command
    void sendEvent(unsigned id, unsigned flags, CPoint screenPoint);
    void onFocus(bool hasFocus);

private:
    MFC_HierarchyView& m_view;
    MFC_HierarchyTree& m_tree;
    MFC_KavroDoc* m_document = nullptr;
    std::vector<KV_Reference<KV_LevelEntity>> m_added; // not in the tree yet
};
