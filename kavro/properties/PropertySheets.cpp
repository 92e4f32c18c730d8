/*
 * Adds the commands that open property sheets to the contributions passed in: those for nodes and
 * materials with a further bool type, those for document and system preferences without one.
 */
#include "kavro/properties/PropertySheets.h"

#include "kavro/framework/Contributions.h"
#include "kavro/properties/DocPreferencesDlg.h"
#include "kavro/properties/MaterialPropertiesCommand.h"
#include "kavro/properties/NodePropertiesDlg.h"
#include "kavro/properties/SystemPreferencesDlg.h"

void KV_addPropertySheets(KV_Contributions& contributions) {
    contributions.addCommand<KV_ShowNodePropertiesCommand, bool>();
    contributions.addCommand<KV_MaterialPropertiesCommand, bool>();
    contributions.addCommand<KV_DocPreferencesCommand>();
    contributions.addCommand<KV_SystemPreferencesCommand>();
}
