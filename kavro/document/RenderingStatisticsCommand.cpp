/*
 * Prints the renderer's counters as a table in the output window, in place of what stood there
 * before.
 */
#include "kavro/document/RenderingStatisticsCommand.h"

#include "bedrock/System.h"
#include "kavro/framework/OutputWindow.h"
#include "render/dxshim/Stats.h"

KV_CommandResult KV_RenderingStatisticsCommand::execute(KV_CommandParams*) {
    using D::Stats;
    const Stats& stats = *Stats::getInstance();
    // The first row adds both kinds of draw call: 3 plain and 40 indexed ones show as 43. The
    // others show one counter each.
    const std::pair<const char*, int> rows[] = {
        {"m_uPrimitivesRendered", stats.get(Stats::DrawPrimitive) + stats.get(Stats::DrawIndexedPrimitive)},
        {"m_uTextureChanges", stats.get(Stats::SetTexture)},
        {"m_uVideoMemoryTextureCount", stats.get(Stats::TextureCount)},
        {"m_uOutputVertexBufferCount", stats.get(Stats::VBCount)},
        {"m_uOutputTriangleBufferCount", stats.get(Stats::IBCount)},
        {"m_uNumSetRenderStateCalls", stats.get(Stats::SetRenderState)},
        {"m_uNumSetTextureStageStateCalls", stats.get(Stats::SetTextureStageState)},
        {"m_uNumSetVertexShaderCalls", stats.get(Stats::SetVertexShader)},
        {"m_uNumSetPixelShaderCalls", stats.get(Stats::SetPixelShader)},
        {"m_uTotalVertexBufferBytes", stats.get(Stats::VBBytes)}};
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    output.clear();
    // Labels are padded to 41 characters, so that the numbers begin in one column.
    for (const auto& [label, value] : rows) output.print(R_STR("%-41s%d", label, value));
    return KV_DONE;
}
