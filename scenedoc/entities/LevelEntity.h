#pragma once

#include "bedrock/String.h"
#include "outside/maths/Matrix3.h"
#include "outside/maths/Matrix4x3.h"
#include "outside/maths/Vector3.h"
#include "platform/mfc/String.h"
#include "scenedoc/document/HostInterfaces.h"
#include "scenedoc/entities/ChildNames.h"
#include "scenedoc/entities/EntityIterator.h"
#include "scenedoc/entities/EntityTypes.h"
#include "scenedoc/entities/ForEach.h"
#include "scenedoc/entities/GeneralEntityProperties.h"
#include "scenedoc/entities/Reference.h"
#include "scenedoc/entities/Visitors.h"

#include <cstdint>
#include <memory>
#include <string>
#include <utility>

class E_FSM;
class KV_Document;
class KV_Material;
class KV_Polygon;
class R_MemoryFile;

// A node of the level tree. It owns its children, its state machine and its renderer, and knows its place:
// position and rotation in its parent's space, and the same in world space as the last hierarchy pass left
// it. An entity that has a parent is removed from it before it is deleted.
//
// LevelEntity.cpp holds the tree and its names, LevelEntityPlacement.cpp placement and picking,
// LevelEntityRecord.cpp the stored form.
class KV_LevelEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_VERSION = 4;
    static constexpr int MaximumDepth = 512; // of a stored tree

    // True to leave a polygon out of a ray test.
    using PolygonFilter = bool (*)(const KV_Polygon* polygon, const KV_Material* material, bool dynamic);

    // Both copy an entity's data. Children, state machine, renderer and parent stay with their owner.
    KV_LevelEntity(const KV_LevelEntity& other);
    KV_LevelEntity& operator=(const KV_LevelEntity& other);
    virtual ~KV_LevelEntity();

    virtual KV_LevelEntity* clone() const = 0;
    virtual void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) = 0;

    // --- record: type id, common data, the kind's own data, children. The reader of a record has read the
    // type id already, to make the entity.
    virtual void load(R_MemoryFile& file);
    virtual void save(R_MemoryFile& file) const;
    virtual void loadEntitySpecificData(R_MemoryFile& file) = 0;
    virtual void saveEntitySpecificData(R_MemoryFile& file) const = 0;
    void loadCommonEntityData(R_MemoryFile& file);
    void saveCommonEntityData(R_MemoryFile& file) const;
    void loadChildren(R_MemoryFile& file);
    void saveChildren(R_MemoryFile& file) const;
    // The number under which this entity, and every message that names it, is stored; 0 for none. Before any
    // entity is written, even a part of the level alone, the level's root numbers everything below it:
    // messages may name entities outside the part.
    std::uint32_t getSavedIdentity() const { return m_savedIdentity; }
    void setSavedIdentity(std::uint32_t identity) { m_savedIdentity = identity; }
    void assignSavedIdentities(); // 1, 2, 3 ... in tree order, from this entity on

    // --- name: unique among siblings, ignoring letter case
    virtual bool setName(const CString& name, bool makeUnique);
    virtual CString getName() const { return m_name; }
    const R_StringI& getQualifiedName() const { return m_qualifiedName; } // "::Room::Door"
    void updateQualifiedName() { m_qualifiedName = generateQualifiedName(); }
    R_StringI generateQualifiedName() const;
    KV_LevelEntity* hasChildNamed(const CString& name) const; // the child, or null
    const KV_LevelEntity* mapNameToObject(const R_StringI& path,
                                          const KV_LevelEntity** lastReached = nullptr) const;
    bool getObjectReferenceFromMessageString(const KV_LevelEntity* context, const R_StringI& message,
                                             int& start, int& length) const;
    static void splitName(const std::string& name, std::string& base, int& number, int& digits);

    // --- tree
    virtual bool canAdd(KV_LevelEntity* child) const;
    virtual bool onCanAdd(int typeId) const = 0;
    virtual void add(KV_LevelEntity* child, bool keepWorldPlacement);
    // Makes an entity of a kind and adds it where this one stands. Null when KV_EntityFactory makes none.
    KV_LevelEntity* addNew(int typeId, const CString& name);
    template <class Entity> Entity* addNew(int typeId, const CString& name) {
        return static_cast<Entity*>(addNew(typeId, name));
    }
    virtual void remove(KV_LevelEntity* child); // unlinks; the caller owns it then
    // Grows from each child to the next. One that leaves keeps it, until another parent gets it.
    std::uint32_t getRank() const { return m_rank; }
    void setRank(std::uint32_t rank) { m_rank = rank; }
    void sortChildren(); // by their ranks
    KV_LevelEntity* getParent() const { return m_pParent; }
    bool isParent(const KV_LevelEntity* entity) const; // of this entity, at any height
    const KV_EntityList& getChildren() const { return m_children; }
    KV_PreIterator createIterator() { return KV_PreIterator(m_children); }
    KV_ChildIterator createChildIterator() { return KV_ChildIterator(m_children); }
    KV_ConstPreIterator createConstIterator() const { return KV_ConstPreIterator(m_children); }
    KV_ConstChildIterator createConstChildIterator() const { return KV_ConstChildIterator(m_children); }
    void forEachEntity(KV_ForEach* function); // this entity and all below it
    void forEachEntity(KV_ForEachConst* function) const;
    template <class Function> void visitTree(Function&& function) {
        function(this);
        for (KV_PreIterator i = createIterator(); !i.end(); ++i) function(*i);
    }
    template <class Function> void visitTree(Function&& function) const {
        function(this);
        for (KV_ConstPreIterator i = createConstIterator(); !i.end(); ++i) function(*i);
    }
    KV_LevelEntity* getNewMesh();

    // --- what it is
    KV_EntityTypeId getEntityId() const { return m_typeId; }
    virtual int getImageIndex() const { return m_picture; } // a KV_EntityPicture
    KV_Document* getDocument() const { return m_pDocument; }
    void setDocument(KV_Document* document) { m_pDocument = document; }
    const KV_GeneralEntityProperties& getGeneralProperties() const { return m_generalProperties; }
    KV_GeneralEntityProperties* accessGeneralProperties() { return &m_generalProperties; }
    void setGeneralProperties(const KV_GeneralEntityProperties& properties) {
        m_generalProperties = properties;
    }
    virtual bool isVisible() const { return m_generalProperties.visible; }
    virtual void setVisible(bool visible) { m_generalProperties.visible = visible; }
    bool isExpanded() const { return m_bExpanded; }
    void setExpanded(bool expanded) { m_bExpanded = expanded; }
    bool isGameplayCritical() const;
    bool isExcludedFromGame() const { return m_generalProperties.excludedFromGame; }
    bool isInExcludedFromGameSubtree() const;
    bool isExportRegroupingEnabled() const { return m_generalProperties.exportRegroupingEnabled; }
    bool isInExportRegroupingEnabledSubtree() const;
    bool selected() const;

    // --- placement; points are rows: world = local * rotation + position
    const M_Vector3d& getPosition() const { return m_position; }
    const M_Matrix3d& getRotation() const { return m_rotation; }
    const M_Vector3d& getWorldPosition() const { return m_worldPosition; }
    const M_Matrix3d& getWorldRotation() const { return m_worldRotation; }
    const M_Matrix3d& getInverseWorldRotation() const { return m_inverseWorldRotation; }
    void setPosition(const M_Vector3d& position);
    void setRotation(const M_Matrix3d& rotation);
    M_Vector3d worldTransform(const M_Vector3d& point) const;
    M_Vector3d worldToObject(const M_Vector3d& point) const;
    M_Vector3d vectorWorldToObject(const M_Vector3d& direction) const;
    M_Vector3d inParentSpace(const M_Vector3d& point) const;
    virtual void handleHierarchy(const M_Vector3d& parentPosition, const M_Matrix3d& parentRotation,
                                 bool force);
    void handleOwnHierarchy();        // this subtree, from the parent's placement
    void handleParenting(bool force); // this subtree, as the root of the world
    void makeChild(KV_LevelEntity* child, KV_LevelEntity* oldParent); // keeps its world placement
    void changeSpace(KV_LevelEntity* other);
    virtual void changeSpaceExplicit(const M_Matrix4x3d& space); // children stay where they are

    // --- bounds and picking. Bounds are worked out when somebody asks, if the entity has changed since.
    const M_Vector3d& getBBoxMin() const { return updateBounds(), m_bboxMin; }
    const M_Vector3d& getBBoxMax() const { return updateBounds(), m_bboxMax; }
    double getBoundingRadius() const { return updateBounds(), m_boundingRadius; }
    virtual void calculateBoundingBox() {}
    static void checkBoundingBox(const M_Vector3d& point, M_Vector3d& min, M_Vector3d& max);
    static void clearBoundingBox(M_Vector3d& min, M_Vector3d& max);
    virtual bool intersectRay(M_Vector3d& hit, double& distance, const M_Vector3d& origin,
                              const M_Vector3d& direction, bool cullBackFaces, bool inObjectSpace,
                              PolygonFilter skip);
    bool rayToBoundingVolume(double* distance, const M_Vector3d& origin, const M_Vector3d& direction,
                             bool relative) const;

    // --- derived data
    virtual void invalidateObject(bool geometry);
    virtual void invalidateMapping();
    void invalidatePosition();
    KV_EntityRendererInterface* getRenderer() const { return m_pRenderer.get(); }

    // --- state machine
    virtual bool canBeMessageTarget() const { return hasFSM(); }
    virtual void createFSM();
    void deleteFSM();
    bool hasFSM() const { return m_pFSM != nullptr; }
    E_FSM* accessFSM() { return m_pFSM.get(); }
    const E_FSM* getFSM() const { return m_pFSM.get(); }
    void assignFSMTo(E_FSM* fsm); // takes it over
    E_FSM* releaseFSM() { return m_pFSM.release(); }

protected:
    KV_LevelEntity(KV_EntityTypeId typeId, KV_EntityPicture picture);

    // For a child.
    CString getNextUniqueName(const CString& wanted) const { return m_childNames.getNextUniqueName(wanted); }
    static M_Matrix4x3d inverse(const M_Matrix4x3d& placement);
    // Whether it stands elsewhere now.
    bool placeIn(const M_Vector3d& parentPosition, const M_Matrix3d& parentRotation);
    void invalidateBounds() { m_bBoundsInvalid = true; }
    void updateBounds() const {
        if (std::exchange(m_bBoundsInvalid, false)) const_cast<KV_LevelEntity*>(this)->calculateBoundingBox();
    }
    // Asks the host for the entity's renderer, unless it has one or the host draws nothing. Kinds call it
    // where they are copied, since every entity of a level starts as a copy.
    using RendererMaker = KV_EntityRendererInterface* (KV_EntityRendererFactory::*)(KV_LevelEntity*);
    void createRenderer(RendererMaker make);
    // Where a ray of unit direction enters and leaves a sphere about the origin; the entry may lie behind it.
    static bool intersectSphere(const M_Vector3d& origin, const M_Vector3d& direction, double radius,
                                double& entry, double& exit);

    M_Vector3d m_position, m_worldPosition;
    M_Matrix3d m_rotation, m_worldRotation, m_inverseWorldRotation;
    M_Vector3d m_bboxMin, m_bboxMax;
    double m_boundingRadius = 0; // 0: none
    std::unique_ptr<KV_EntityRendererInterface> m_pRenderer;

private:
    friend KV_PreIterator; // for m_inParent
    friend KV_Reference<KV_LevelEntity>;

    const std::shared_ptr<KV_LevelEntity*>& getPlace();
    void takeName(const CString& name); // from another entity or a file
    void updateNamesBelow();
    void reexpress(const M_Matrix4x3d& change); // in another parent's space
    void countEnemy(const KV_LevelEntity* child, int change) const;
    bool isGameplayCriticalBelow() const;

    mutable bool m_bBoundsInvalid = true;
    KV_Document* m_pDocument = nullptr;
    R_StringI m_qualifiedName;
    CString m_name;
    KV_GeneralEntityProperties m_generalProperties;
    KV_EntityTypeId m_typeId;
    KV_EntityPicture m_picture;
    bool m_bExpanded = false;
    KV_LevelEntity* m_pParent = nullptr;
    KV_EntityList m_children;
    KV_EntityList::iterator m_inParent; // its place in the parent's list
    KV_ChildNames m_childNames;
    std::unique_ptr<E_FSM> m_pFSM;
    std::uint32_t m_savedIdentity = 0, m_rank = 0;
    std::shared_ptr<KV_LevelEntity*> m_place; // for the references to it; made for the first one

    struct RecordDepth;
    static int s_recordDepth; // how many records are being read or written, one inside the other
};
