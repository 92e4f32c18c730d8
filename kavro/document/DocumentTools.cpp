/*
 * Fills the given contributions with the editor's commands for documents: checks, statistics,
 * exports, dumps and dialogs. Two dialogs get their templates first, which has to happen at the
 * start of the program, so this function belongs there too. Each command is handed over as a type,
 * not as an object, so its constructor sets its name and flags.
 */
#include "kavro/document/DocumentTools.h"

#include "kavro/document/AngleSnapCommand.h"
#include "kavro/document/CharacterGroupsDlg.h"
#include "kavro/document/ExportCommand.h"
#include "kavro/document/FSMDumpCommands.h"
#include "kavro/document/FileReferencesCommand.h"
#include "kavro/document/InsertDocumentCommand.h"
#include "kavro/document/IntegrityTestCommand.h"
#include "kavro/document/MatrixViewCommand.h"
#include "kavro/document/PortalDebugCommand.h"
#include "kavro/document/PrefabRepairCommand.h"
#include "kavro/document/RenderingStatisticsCommand.h"
#include "kavro/document/StatisticsCommand.h"
#include "kavro/framework/Contributions.h"

void KV_addDocumentTools(KV_Contributions& to) {
    MFC_AICharacterGroupsDlg::addTemplate();
    MFC_Matrix4x3ViewerDlg::addTemplate();
    to.addCommand<KV_LevelIntegrityTestCommand>();
    to.addCommand<KV_InsertDocumentCommand, int>();
    to.addCommand<KV_DocumentStatisticsCommand>();
    to.addCommand<KV_ManageAICharacterGroupsCommand>();
    to.addCommand<KV_AlterAngleSnapCommand, int>();
    to.addCommand<KV_MatrixViewCommand>();
    to.addCommand<KV_PortalDebugCommand>();
    to.addCommand<KV_RenderingStatisticsCommand>();
    to.addCommand<KV_ChangeFileReferencesCommand>();
    to.addCommand<KV_ReparePrefabsCommand>();
    to.addCommand<KV_DumpFSMDataCommand>();
    to.addCommand<KV_DumpFSMsCommand>();
    // These three classes differ only in the two flags that they pass to KV_ExportLDBCommand.
    to.addCommand<KV_ExportLevelAsLDBCommand>();
    to.addCommand<KV_ExportSelectionAsLDBCommand>();
    to.addCommand<KV_ExportSelectionGPCriticalCommand>();
}
