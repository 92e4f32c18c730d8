/*
 * Makes a polygon of the parent mesh a light source and stores its colour, intensity, angles and
 * the polygon's position. As loading only notes that position, the link is made afterwards by
 * takePolygons, and checkPolygon tells whether it succeeded. setRadiosityPolygon is the one way to
 * change the link, also when the polygon is removed or the light is destroyed.
 */
#include "scenedoc/entities/LevelEntityRadiosityLight.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/geometry/Polygon.h"

KV_LevelEntityRadiosityLight::KV_LevelEntityRadiosityLight()
    : KV_VirtualNode(KV_TYPE_RADIOSITY_LIGHT, KV_PICTURE_RADIOSITY_LIGHT) {}

KV_LevelEntityRadiosityLight::KV_LevelEntityRadiosityLight(const KV_LevelEntityRadiosityLight& other)
    : KV_VirtualNode(other), m_properties(other.m_properties) {
    createRenderer(&KV_EntityRendererFactory::createSpotLightRenderer);
}

KV_LevelEntityRadiosityLight&
KV_LevelEntityRadiosityLight::operator=(const KV_LevelEntityRadiosityLight& other) {
    KV_VirtualNode::operator=(other);
    // Only the light's settings are taken over; the link to this light's own polygon stays.
    m_properties = other.m_properties;
    return *this;
}

// The polygon may live on, so its link to this light is cut first.
KV_LevelEntityRadiosityLight::~KV_LevelEntityRadiosityLight() { setRadiosityPolygon(nullptr); }

KV_LevelEntity* KV_LevelEntityRadiosityLight::clone() const {
    return R_new<KV_LevelEntityRadiosityLight>(*this);
}

KV_RLightProperties& KV_LevelEntityRadiosityLight::getDefaultRLightProperties() {
    // One object shared by all callers, who can change it through the reference, and it lasts
    // until the program ends. Only the intensity differs from the struct's defaults: -1 marks it
    // as not yet chosen.
    static KV_RLightProperties properties{.intensity = -1};
    return properties;
}

void KV_LevelEntityRadiosityLight::setRadiosityPolygon(KV_Polygon* polygon) { link(m_pPolygon, polygon); }

void KV_LevelEntityRadiosityLight::polygonRemoved(KV_Polygon* polygon) {
    // News of another polygon must not cut this light's link.
    if (polygon == m_pPolygon) setRadiosityPolygon(nullptr);
}

void KV_LevelEntityRadiosityLight::saveEntitySpecificData(R_MemoryFile& file) const {
    const G_Color& color = m_properties.color;
    file.createChunk(0, KAVRO_LVL_ENTITY_RADIOSITYLIGHT_VERSION);
    file << color.r << color.g << color.b << color.a;
    file << m_properties.intensity << m_properties.hotspotAngle << m_properties.falloffAngle;
    // A pointer would mean nothing in a file, so the polygon's place in its mesh is written.
    file << storedPosition(m_pPolygon);
    file.closeChunk();
}

void KV_LevelEntityRadiosityLight::loadEntitySpecificData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_RADIOSITYLIGHT_VERSION);
    G_Color& color = m_properties.color;
    data >> color.r >> color.g >> color.b >> color.a;
    data >> m_properties.intensity >> m_properties.hotspotAngle >> m_properties.falloffAngle;
    // Applies only when both angles are 0. A hotspot of 0 with a falloff of 45 is kept as read.
    if (m_properties.hotspotAngle == 0 && m_properties.falloffAngle == 0)
        m_properties.hotspotAngle = m_properties.falloffAngle = 180; // from before lights had a direction
    data >> m_polygonIndex;
}

void KV_LevelEntityRadiosityLight::takePolygons(const std::vector<KV_Polygon*>& polygons) {
    // A position at or past the number of polygons leaves the light unlinked: in a mesh of 6, the
    // last valid one is 5.
    if (m_polygonIndex < polygons.size()) setRadiosityPolygon(polygons[m_polygonIndex]);
}

bool KV_LevelEntityRadiosityLight::checkPolygon() const {
    if (!m_pPolygon) reportMissing("RadiosityPolygon idx %d not found in parent mesh '%s'.", m_polygonIndex);
    return m_pPolygon != nullptr;
}
