/*
 * Numbers all polygons of a document and turns stored exit numbers into pointers between polygons.
 * Validation renumbers first, then works on a table of partner numbers, and writes the result back
 * to the polygons only at the end.
 */
#include "scenedoc/document/PolygonValidator.h"

#include "platform/mfc/MessageBox.h"
#include "platform/mfc/String.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"

KV_PolygonValidator* KV_PolygonValidator::instance() {
    static KV_PolygonValidator validator;
    return &validator;
}

// Numbering runs on across meshes: with 3 and 2 polygons they get 0 to 2 and 3 to 4. Without a
// document both counters still return to 0. The output is appended to, not cleared.
void KV_PolygonValidator::enumeratePolygons(const KV_Document* document, std::vector<KV_Polygon*>* out) {
    KV_Polygon::m_suiRunningDocIndex = KV_Polygon::s_uiTriangleIndex = 0;
    if (!document) return;
    for (KV_PreIterator i(document->getLevel()->getChildren()); !i.end(); ++i) {
        if ((*i)->getEntityId() != KV_TYPE_MESH) continue;
        for (KV_Polygon& polygon : static_cast<KV_LevelEntityMesh*>(*i)->m_polygons) {
            polygon.m_index = KV_Polygon::m_suiRunningDocIndex++;
            KV_Polygon::s_uiTriangleIndex += polygon.m_triangles.size();
            if (out) out->push_back(&polygon);
        }
    }
}

void KV_PolygonValidator::validateExitDestinations(const KV_Document* document) {
    constexpr int None = KV_Polygon::NON_EXIT_INDEX;
    std::vector<KV_Polygon*> polygons;
    enumeratePolygons(document, &polygons);

    // By number, whether the file's numbers have become polygons yet or not.
    std::vector<int> destinations;
    // A pointer wins over a stored number. Comparing with the entry at that number rejects a
    // partner outside this document, whose index belongs to another numbering. As unsigned, a
    // negative number fails the same range test.
    for (const KV_Polygon* polygon : polygons) {
        const KV_Polygon* const partner = polygon->m_pExitDestination;
        const unsigned number = partner ? partner->m_index : polygon->m_exitDestinationIndex;
        const bool known = number < polygons.size() && (!partner || polygons[number] == partner);
        destinations.push_back(known ? static_cast<int>(number) : None);
    }

    // Both ends are cleared at once, so a pair is reported once. If 0 points to 1 and 1 to
    // nothing, the message names 0 and 1 and both become solid.
    for (int i = 0; i < static_cast<int>(polygons.size()); ++i) {
        const int partner = destinations[i];
        if (partner == None || destinations[partner] == i) continue;
        CString text = "Non-cross-linked exits!";
        if (destinations[partner] == None)
            text.Format("Exit %d pointing to non-exit %d!\nSolidifying.", i, partner);
        AfxMessageBox(text);
        destinations[i] = destinations[partner] = None;
        polygons[i]->m_type = polygons[partner]->m_type = KV_Polygon::PT_SOLID;
    }

    // From here on the pointer alone carries the link. Polygons without a partner keep the type
    // they have.
    for (std::size_t i = 0; i < polygons.size(); ++i) {
        polygons[i]->m_exitDestinationIndex = None;
        polygons[i]->m_pExitDestination = destinations[i] == None ? nullptr : polygons[destinations[i]];
        if (destinations[i] != None) polygons[i]->m_type = KV_Polygon::PT_EXIT;
    }
}
