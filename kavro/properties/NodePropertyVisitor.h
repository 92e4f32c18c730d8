/*
 * Declares the visitor that takes one pass over level entities, with a visit() for each entity
 * kind and a direction, Fill or Apply, chosen at construction. The private base KV_OptionExchange
 * keeps that direction and decides row by row whether a property is shown or overwritten by what
 * the user has edited. Failures collect as text in m_errors, which isOk() and errorText() report.
 * What concerns more than one entity, such as the radius of a prefab type, is kept in members, and
 * applyPrefabRadii() takes the whole level for it.
 */
#pragma once

#include "kavro/edits/NodePropertiesUndo.h"
#include "kavro/properties/OptionExchange.h"
#include "scenedoc/entities/Visitors.h"

#include <map>
#include <string>
#include <vector>

class KV_KavroLevel;
class KV_MeshInterface;
class KV_PropertyViewer;
class KV_Selection;

// Carries values between entities and the rows of their property sheet. Each kind says once which of its
// properties belongs to which row: filling shows them, applying gives the entity what the user has edited,
// and nothing else.
class KV_NodePropertyACVisitor : public KV_AcyclicLevelVisitor,
                                 public KV_AINodeACVisitor,
                                 public KV_DynPointlightACVisitor,
                                 public KV_EnemyACVisitor,
                                 public KV_FSMACVisitor,
                                 public KV_FlareACVisitor,
                                 public KV_ItemACVisitor,
                                 public KV_JumppointACVisitor,
                                 public KV_MeshACVisitor,
                                 public KV_PolygonGroupACVisitor,
                                 public KV_PortalACVisitor,
                                 public KV_PrefabACVisitor,
                                 public KV_RadiosityLightACVisitor,
                                 public KV_TriMeshACVisitor,
                                 public KV_TriggerACVisitor,
                                 public KV_VolLightingBoxACVisitor,
                                 public KV_WaypointACVisitor,
                                 private KV_OptionExchange {
public:
    using KV_OptionExchange::Apply;
    using KV_OptionExchange::Direction;
    using KV_OptionExchange::Fill;
    // `shown` are all entities of the sheet.
    KV_NodePropertyACVisitor(KV_PropertyViewer& viewer, Direction direction, const KV_Selection& shown);

    // Each of these overrides the visit() of one ACVisitor base. A new kind needs both: with
    // `override`, an overload whose base is not in the list above does not compile.
    void visit(KV_LevelEntityAINode& node) override;
    void visit(KV_LevelEntityDynPointlight& light) override;
    void visit(KV_LevelEntityEnemy& enemy) override;
    void visit(KV_LevelEntityFSM& machine) override;
    void visit(KV_LevelEntityFlare& flare) override;
    void visit(KV_LevelEntityItem& item) override;
    void visit(KV_LevelEntityJumppoint& point) override;
    void visit(KV_LevelEntityMesh& mesh) override;
    void visit(KV_LevelEntityPolygonGroup& group) override;
    void visit(KV_LevelEntityPortal& portal) override;
    void visit(KV_LevelEntityPrefab& prefab) override;
    void visit(KV_LevelEntityRadiosityLight& light) override;
    void visit(KV_LevelEntityTriMesh& mesh) override;
    void visit(KV_LevelEntityTrigger& trigger) override;
    void visit(KV_LevelEntityVolLightingBox& box) override;
    void visit(KV_LevelEntityWaypoint& point) override;

    // All prefabs of a type have the same radius.
    void applyPrefabRadii(KV_KavroLevel& level);

    // True until some error text is stored, so the answer counts after the visits, not before
    // them.
    bool isOk() const { return m_errors.empty(); }
    const std::string& errorText() const { return m_errors; }

private:
    using Choices = std::vector<CString>;

    // `String` may be another type than CString, which the exchange() with choices in the base
    // could not take by reference.
    template <class String> void exchangeChoice(int id, String& value, const Choices& choices);
    void showText(int id, const char* text); // to be read only
    void disable(std::initializer_list<int> ids);

    // Remembers for undo what the entity had, if it gets something else.
    template <class Properties>
    void change(KV_LevelEntity& entity, const Properties& old, const Properties& changed);
    // Takes no old value, unlike the template, so what undo needs has to come from the entity
    // itself.
    void change(KV_LevelEntity& entity, const KV_GeneralEntityProperties& changed);

    void exchangeGeneral(KV_LevelEntity& entity);
    bool exchangeName(KV_LevelEntity& entity);
    void exchangeMesh(KV_LevelEntity& entity, KV_MeshInterface& mesh);
    // The properties come by value: editing them here leaves the caller's own untouched.
    void exchangeTrigger(KV_LevelEntity& entity, KV_TriggerProperties properties);
    void exchangeSharedName(KV_UISphereEntity& entity, int id, const Choices& choices, CString& defaultName);
    bool usesDefaults() const;

    // The viewer and the selection are held by reference and must outlive the visitor.
    KV_PropertyViewer& m_viewer;
    const KV_Selection& m_shown;
    KV_NodePropertiesUndo* m_undo; // may be null
    std::string m_errors;
    // One entry for each type, however many prefabs of it are visited, so a type cannot end up
    // with two radii.
    std::map<R_StringI, double> m_prefabRadii; // by type
    // Counts from 0 for each new visitor.
    int m_radiosityLights = 0;
    Choices m_groups, m_skins, m_items, m_flares, m_useAnimations, m_physicalMaterials, m_soundEnvironments;
};
