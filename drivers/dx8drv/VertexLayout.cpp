/*
 * Works out where the parts of a vertex lie in a device buffer, with the matching flexible vertex
 * format code, and puts formats into words for the log. The constructor adds one part after
 * another, so the order of its calls is the layout itself and has to be the one that Direct3D
 * prescribes. P_getUsage cuts a format down to its usage flags, and the two describing functions
 * share describeSets.
 */
#include "drivers/dx8drv/VertexLayout.h"

#include "bedrock/System.h"
#include "platform/direct3d/Direct3D8.h"

P_D3DVertexLayout::P_D3DVertexLayout(const P_VertexFormat& format) {
    // A part starts where the vertex has ended so far. Position, normal, diffuse and one 2D set
    // come to offsets 0, 12, 24 and 28 and a size of 36. Offsets are single bytes and 255 means
    // absent, so a part has to start below that.
    const auto add = [this](std::uint8_t& offset, int bytes, std::uint32_t code) {
        offset = std::uint8_t(size);
        size = std::uint16_t(size + bytes);
        fvf |= code;
    };
    // Transformed vertices are past the stage where bones act. A count above the maximum is
    // treated as no bones, which keeps the index into codes in range.
    int bones = format.isTransformed() ? 0 : format.getBoneCount();
    if (bones > P_VertexFormat::MAXIMUM_BONES) bones = 0;
    std::uint8_t position;
    // With bones the position takes its 12 bytes but adds no code, because the XYZB codes include
    // it: D3DFVF_XYZ joined to D3DFVF_XYZB2 would read as D3DFVF_XYZB3.
    if (format.hasPosition() && format.isTransformed())
        add(position, 16, D3DFVF_XYZRHW);
    else if (format.hasPosition())
        add(position, 12, bones == 0 ? D3DFVF_XYZ : 0);
    if (bones) {
        constexpr std::uint32_t codes[] = {D3DFVF_XYZB1, D3DFVF_XYZB2, D3DFVF_XYZB3, D3DFVF_XYZB4};
        // Direct3D counts the four index bytes as one more beta. Three bones thus have two
        // weights, 8 bytes, and the indices, together D3DFVF_XYZB3. A single bone has no weights,
        // and both offsets are the same.
        add(weights, 4 * (bones - 1), codes[bones - 1]);
        add(matrixIndices, 4, D3DFVF_LASTBETA_UBYTE4);
    }
    // Direct3D does not allow a normal beside a transformed position.
    if (format.hasNormal() && !format.isTransformed()) add(normal, 12, D3DFVF_NORMAL);
    if (format.hasDiffuseAndAlpha()) add(diffuse, 4, D3DFVF_DIFFUSE);
    if (format.hasSpecularAndFog()) add(specular, 4, D3DFVF_SPECULAR);

    const int sets = format.getTextureCoordinateCount();
    fvf |= std::uint32_t(sets) << D3DFVF_TEXCOUNT_SHIFT;
    for (int set = 0; set < sets; ++set) {
        const int dimension = format.getTextureCoordinateDimension(set);
        if (dimension == 2) add(textureCoordinates[set], 8, D3DFVF_TEXCOORDSIZE2(set));
        if (dimension == 3) add(textureCoordinates[set], 12, D3DFVF_TEXCOORDSIZE3(set));
        if (dimension == 4) add(textureCoordinates[set], 16, D3DFVF_TEXCOORDSIZE4(set));
    }
    if (format.getVSVectorCount()) {
        add(vsVectors, 4 * format.getVSVectorType() * format.getVSVectorCount(), 0);
        // Throws away the code gathered so far, so this has to stay behind the other parts.
        // Offsets and size remain valid.
        fvf = 0;
    }
}

// Copies flag by flag into a fresh format, so a new usage flag has no effect on index buffers
// until it is added here.
P_VertexFormat P_getUsage(const P_VertexFormat& format) {
    P_VertexFormat usage;
    usage.setDynamic(format.isDynamic());
    usage.setTrianglesDynamic(format.areTrianglesDynamic());
    usage.setUsageReadAccess(format.isUsageReadAccess());
    usage.setUsageNPatches(format.isUsageNPatches());
    usage.setUsageSoftware(format.isUsageSoftware());
    usage.setUsageSystemMemory(format.isUsageSystemMemory());
    return usage;
}

// The text in count must take one whole number. With "Textures %d " and sets of two and three
// dimensions the result is "Textures 2 2D 3D ".
static std::string describeSets(const P_VertexFormat& format, const char* count) {
    const int sets = format.getTextureCoordinateCount();
    std::string text = R_STR(count, sets);
    for (int set = 0; set < sets; ++set) text += R_STR("%dD ", format.getTextureCoordinateDimension(set));
    return text;
}

std::string P_describe(const P_VertexFormat& format) {
    std::string text;
    text += format.isUsageSystemMemory() ? "SysMem " : "VidMem ";
    text += format.isUsageSoftware() ? "Software " : "Hardware ";
    text += format.isUsageReadAccess() ? "Read/Write " : "Write only ";
    // Indices end here, since the rest tells what a vertex carries.
    if (format.hasTriangleIndices()) return text + "Indices ";
    text += format.isTransformed() ? "Transformed " : "Untransformed ";
    if (!format.isTransformed() && format.hasNormal()) text += "VertexNormal ";
    if (format.hasDiffuseAndAlpha()) text += "Diffuse ";
    if (format.hasSpecularAndFog()) text += "Specular ";
    if (format.getBoneCount()) text += R_STR("Bones %d ", format.getBoneCount());
    text += describeSets(format, "Textures %d ");
    if (format.getVSVectorCount())
        text += R_STR("Vector%ds %d ", format.getVSVectorType(), format.getVSVectorCount());
    return text;
}

std::string P_describeNew(const P_VertexFormat& format) {
    const bool indices = format.hasTriangleIndices();
    std::string text;
    // Vertices and triangles have separate flags for being dynamic, and the one that fits the
    // buffer is read.
    text += (indices ? format.areTrianglesDynamic() : format.isDynamic()) ? "Dynamic " : "Static ";
    text += format.isUsageReadAccess() ? "Read/Write " : "WriteOnly ";
    if (format.isUsageNPatches()) text += "NPatches ";
    text += format.isUsageSoftware() ? "Software " : "Hardware ";
    text += format.isUsageSystemMemory() ? "SystemMemory " : "VideoMemory ";
    if (indices) return text;
    text += format.isTransformed() ? "Transformed " : "Untransformed ";
    text += R_STR("B%d ", format.getBoneCount());
    if (format.hasNormal()) text += "VertexNormal ";
    if (format.hasDiffuseAndAlpha()) text += "D ";
    if (format.hasSpecularAndFog()) text += "S ";
    return text + describeSets(format, "T%d ");
}
