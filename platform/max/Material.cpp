/*
 * Saves and loads a material's name as a chunk, and lets a multi-material pass shading on to one
 * of its parts.
 */
#include "platform/max/Material.h"

#include "platform/max/SceneStream.h"

namespace max {

std::string MtlBase::GetFullName() {
    std::string className;
    GetClassName(className);
    return m_name + " (" + className + ")";
}

static constexpr WORD nameChunk = 0x4001;

IOResult MtlBase::Save(ISave* file) {
    file->BeginChunk(nameChunk);
    const IOResult result = file->WriteString(m_name);
    file->EndChunk();
    return result;
}

// Chunks with another id are closed unread. The first error ends the loading.
IOResult MtlBase::Load(ILoad* file) {
    for (IOResult result; (result = file->OpenChunk()) != IO_END; file->CloseChunk()) {
        if (result == IO_OK && file->CurChunkID() == nameChunk) result = file->ReadString(m_name);
        if (result != IO_OK) return result;
    }
    return IO_OK;
}

void MultiMtl::AddSubMtl(Mtl* material) {
    // The slot must exist first, as SetReference writes by index without growing the list.
    m_materials.push_back(nullptr);
    ReplaceReference(NumSubMtls() - 1, material);
}

void MultiMtl::Shade(ShadeContext& context) {
    if (m_materials.empty()) return;
    // Numbers beyond the end wrap around: 5 with three materials picks index 2.
    Mtl* const material = m_materials[std::size_t(context.mtlNum) % m_materials.size()];
    if (material) material->Shade(context);
}

} // namespace max
