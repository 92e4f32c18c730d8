#pragma once

#include "bedrock/String.h"
#include "platform/mfc/String.h"
#include "scenedoc/document/HostInterfaces.h"
#include "scenedoc/fsm/FSMMessageInfoProvider.h"

#include <optional>
#include <set>

class KV_Document;

// Where the host program hands its services to the level library.
class KV_Scenedoc {
public:
    using SharedDBPathCallback = CString& (*)();

    static KV_Scenedoc* instance();

    void setSharedDBPathCallback(SharedDBPathCallback callback) { m_sharedDBPath = callback; }
    CString getSharedDBPath() const { return m_sharedDBPath ? m_sharedDBPath() : CString(); }

    static KV_HierarchyManagerInterface* getHierarchyManagerInterface() {
        return instance()->m_pHierarchyManager;
    }
    static void setHierarchyManagerInterface(KV_HierarchyManagerInterface* manager) {
        instance()->m_pHierarchyManager = manager;
    }
    static KV_EntityRendererFactory* getRendererFactory() { return instance()->m_pRendererFactory; }
    static void setRendererFactory(KV_EntityRendererFactory* factory) {
        instance()->m_pRendererFactory = factory;
    }

    // Reads its file at the first call: programs that never ask need none.
    KV_FSMMessageInfoProvider& accessMessageInfoProvider() {
        return m_messageInfo ? *m_messageInfo : m_messageInfo.emplace();
    }

    // The AI groups that messages may aim at, as the last cacheTargetGroups found them.
    const std::set<R_StringI>& getTargetGroups() const { return m_targetGroups; }
    void cacheTargetGroups(const KV_Document* document, bool selectedOnly);

private:
    KV_Scenedoc() = default;

    SharedDBPathCallback m_sharedDBPath = nullptr;
    KV_HierarchyManagerInterface* m_pHierarchyManager = nullptr;
    KV_EntityRendererFactory* m_pRendererFactory = nullptr;
    std::optional<KV_FSMMessageInfoProvider> m_messageInfo;
    std::set<R_StringI> m_targetGroups;
};
