/*
 * Registers the texture mode and the commands for textures, materials and polygon groups with the
 * KV_Contributions object it is given. One call hands over all of them; a command is later made
 * from there by its name and the number of its variant.
 */
#include "kavro/texturetools/TextureTools.h"

#include "kavro/framework/Contributions.h"
#include "kavro/texturetools/CopyMappingMode.h"
#include "kavro/texturetools/CubeMapCommand.h"
#include "kavro/texturetools/MappingCommands.h"
#include "kavro/texturetools/PaintCommands.h"
#include "kavro/texturetools/PolygroupTools.h"
#include "kavro/texturetools/TextureDragModes.h"
#include "kavro/texturetools/TextureMode.h"
#include "kavro/texturetools/TileTextureCommand.h"

void KV_addTextureTools(KV_Contributions& to) {
    // Stores the layout under its number, which has to be done before KV_TileTextureCommand opens
    // the dialog.
    MFC_ScaleTextureDlg::addTemplate();
    to.addMode<KV_TextureMode>();
    to.addCommand<KV_SetPlanarMappingModeCommand>();
    to.addCommand<KV_SetTextureModeCommand, e_RenderingMode>();

    // The second template argument is the type of the variant: a bool gives two, 0 and 1.
    to.addCommand<KV_ApplyTextureCommand, bool>();
    to.addCommand<KV_TexturizeMeshCommand, bool>();
    to.addCommand<KV_GetMaterialFromPolygonCommand>();

    to.addCommand<KV_AlignTextureToEdgeCommand>();
    to.addCommand<KV_FlipTextureAlongAxisCommand, bool>();
    to.addCommand<KV_MoveTextureCommand, KV_MoveTextureCommand::Direction>();
    to.addCommand<KV_RotateTextureCommand, bool>();
    to.addCommand<KV_TileTextureCommand, bool>();
    to.addCommand<KV_GetTilingFromPolygonCommand>();
    to.addCommand<KV_TextureMoveMode>();
    to.addCommand<KV_TextureRotateMode>();
    to.addCommand<KV_TextureScaleMode>();
    to.addCommand<KV_CopyMappingMode>();

    to.addCommand<KV_AddPolygroupCommand, bool>();
    to.addCommand<KV_ModifyPolygroupMode>();
    to.addCommand<KV_GenerateCubeMapCommand>();
}
