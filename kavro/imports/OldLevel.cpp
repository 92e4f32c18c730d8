/*
 * Rewrites an old level as a document of the present format, in one pass from an archive into a
 * memory file. Neither stream goes back, so values that are not wanted are still read, and values
 * the old level lacks are written with defaults. The flags at the start tell which parts the old
 * file has. Textures, materials and preferences are written as they are read, but entities are
 * first gathered into a tree, since the number of kept children stands before them. Reading ends
 * at the first mesh, whose name is returned; damage is thrown as DamagedLevel.
 */
#include "kavro/imports/OldLevel.h"

#include "bedrock/MemoryFile.h"
#include "outside/mathgfx/Stream.h"
#include "platform/mfc/Archive.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/LoadScope.h"
#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/TriggerProperties.h"
#include "scenedoc/fsm/FSM.h"

#include <climits>
#include <cmath>
#include <cstdint>
#include <vector>

namespace {

class DamagedLevel : public R_Exception {
public:
    // The reason goes in as an argument, so a percent sign in it would not be taken for a format.
    explicit DamagedLevel(const char* reason) { setError("%s", reason); }
};

enum Flag : unsigned {
    HasPreferences = 1,
    HasTextures = 2,
    HasMaterials = 4,
    HasExtraWord = 8,
    PreferencesHaveLength = 0x1000,
    JumpPointsHaveKind = 0x2000
};

// The versions of the records that are written here field by field. They stay when a record grows: readers
// take every version for good.
enum Version : int {
    TextureListVersion = 1,
    TextureVersion = 1,
    CategoryVersion = 1,
    MaterialVersion = 5,
    EntityVersion = 4,
    FSMVersion = 1,
    SphereVersion = 1,
    PointLightVersion = 1
};

// Kinds of entities in an old level.
enum OldKind : unsigned {
    OldMesh = 1,
    OldNothing,
    OldJumpPoint,
    OldTrigger,
    OldEnemy,
    OldItem,
    OldDropped,
    OldDroppedToo,
    OldFSM,
    OldPointLight
};

struct Entity {
    int type = 0; // KV_TYPE_, or 0 for one that is left out
    M_Vector3d position, boundsMin, boundsMax;
    M_Matrix3d rotation;
    double boundingRadius = 0;
    bool visible = true;
    CString name;
    std::vector<std::uint8_t> machine;
    CString databaseName; // of a sphere, as the next two
    double radius = 0;
    G_Color colour;
    std::vector<Entity> children;
};

class Converter {
public:
    Converter(CArchive& in, R_MemoryFile& out) : m_in(in), m_out(out) {}

    CString run() {
        m_out << CString("KAVRO1.1") << KV_Document::KAVRO_KV_DOCUMENT_VERSION;
        m_flags = read<unsigned>();
        if (m_flags & HasExtraWord) read<unsigned>();
        convertTextures();
        convertMaterials();
        KV_LightmapPool().save(m_out);
        convertPreferences();

        for (int unused = 0; unused < 3; ++unused) read<unsigned>();
        // The level is the root of the tree. Unlike the entities below it, it has no kind in front
        // of its record, so it does not go through readEntity().
        Entity level;
        level.type = KV_TYPE_LEVEL;
        readCommonRecord(level);
        readChildren(level, 1);
        write(level);
        m_out << static_cast<unsigned char>(0); // nothing is selected
        KV_Camera().save(m_out);
        return m_firstMesh;
    }

private:
    template <class T> T read() {
        T value;
        m_in >> value;
        // Numbers of positions, radii and tiles come through here, so none that is infinite or NaN
        // gets into the new level.
        if constexpr (std::is_same_v<T, double>)
            if (!std::isfinite(value)) R_throw<DamagedLevel>("it holds a number that is none");
        return value;
    }
    bool readByte() { return read<unsigned char>() != 0; }
    M_Vector3d readVector() {
        M_Vector3d v;
        for (int i = 0; i < 3; ++i) v[i] = read<double>();
        return v;
    }
    std::vector<std::uint8_t> readBytes() { return readBytes(read<unsigned>()); }
    std::vector<std::uint8_t> readBytes(unsigned size) {
        // Tested before the memory is asked for, or a damaged length could demand gigabytes. The
        // upper limit lets the size be written as an int later.
        if (size > m_in.GetBytesLeft() || size > INT_MAX) R_throw<DamagedLevel>("it ends too early");
        std::vector<std::uint8_t> bytes(size);
        m_in.EnsureRead(bytes.data(), size);
        return bytes;
    }

    void convertTextures() {
        m_out.createChunk(0, TextureListVersion);
        // A level without textures still gets the chunk with a count of 0, because the new format
        // has it in any case.
        const unsigned count = m_flags & HasTextures ? read<unsigned>() : 0;
        m_out << count;
        for (unsigned i = 0; i < count; ++i) {
            // Declarators are evaluated from left to right, so the format is read before the size.
            // As arguments of one call their order would be open.
            const auto format = read<unsigned>(), size = read<unsigned>();
            const auto name = read<CString>();
            const std::vector<std::uint8_t> picture = readBytes(size);
            m_out.createChunk(0, TextureVersion);
            m_out << format << int(size) << name;
            m_out.write(picture.data(), size);
            m_out.closeChunk();
        }
        m_out.closeChunk();
    }

    void convertMaterials() {
        const unsigned categories = m_flags & HasMaterials ? read<unsigned>() : 0;
        m_out << categories;
        for (unsigned category = 0; category < categories; ++category) {
            const auto count = read<unsigned>();
            m_out.createChunk(0, CategoryVersion);
            m_out << count << read<CString>();
            m_out.closeChunk();
            for (unsigned i = 0; i < count; ++i) convertMaterial();
        }
    }
    void convertMaterial() {
        const auto name = read<CString>(), texture = read<CString>();
        const auto layers = read<unsigned>();
        // The bits tell which fields follow. With 5, which is 1 + 4, there are two texts: the
        // first is dropped and the second is the light texture. Skipping a read here would shift
        // everything behind it.
        if (layers & 1) read<CString>();
        if (layers & 2) {
            read<CString>();
            read<unsigned>();
            read<unsigned>();
        }
        const CString lightTexture = layers & 4 ? read<CString>() : CString();
        read<unsigned>();
        read<unsigned>();
        const auto uTiles = read<double>(), vTiles = read<double>();
        const bool doubleSided = readByte();
        readByte();
        const bool adultContent = readByte();

        const CString none;
        m_out.createChunk(0, MaterialVersion);
        m_out << name << 1u << texture << lightTexture << none;
        // The type of a literal picks the operator that writes it, so 1.0, 0u and false cannot be
        // exchanged for one another without changing the record.
        m_out << uTiles << vTiles << 1.0 << 1.0 << 1.0 << doubleSided << 0u << adultContent;
        m_out << int(BLEND_NONE) << false << false << false << none << none << 0 << 1;
        m_out.closeChunk();
    }

    void convertPreferences() {
        KV_DocumentPreferences preferences;
        preferences.viewportSize = 256;
        preferences.backplane = 1000;
        // Without its length, where the block ends is not known: then there is none.
        if (m_flags & HasPreferences && m_flags & PreferencesHaveLength) {
            // The whole block is taken from the archive at once, so the next read starts behind
            // it, however much takePreferences() uses.
            const std::vector<std::uint8_t> block = readBytes();
            R_MemoryFile values(block.data(), unsigned(block.size()), false);
            takePreferences(values, preferences);
        }
        preferences.saveDocumentPreferences(m_out);
    }
    // The block grew by one value with each version.
    static void takePreferences(R_MemoryFile& values, KV_DocumentPreferences& preferences) {
        int version;
        values >> version;
        int known = 0;
        // Reads a value only while the version is new enough to have it, and returns the last one
        // read or else the start value. `known` counts across the calls: 25 values come before the
        // nine below, so the last of those is the 34th and needs a version above 33.
        const auto skip = [&]<class T>(int count, T value) {
            for (; count > 0; --count)
                if (version > known++) values >> value;
            return value;
        };
        skip(7, 0.f), skip(5, 0), skip(1, 0.f), skip(3, 0), skip(1, 0.0), skip(2, 0u), skip(2, 0.f);
        skip(3, 0), skip(1, 0.f);
        const int exitAcceleration = skip(9, 0);
        if (version > 33) preferences.exitAcceleration = exitAcceleration == 1;
        if (version <= 38) return;
        unsigned char red, green, blue;
        values >> red >> green >> blue;
        // Red is the lowest byte: red 255, green 128 and blue 0 give 255 + 128 * 256 = 33023.
        preferences.defaultLightColor = std::uint32_t(red | green << 8 | blue << 16);
    }

    void readCommonRecord(Entity& entity) {
        entity.position = readVector();
        for (int row = 0; row < 3; ++row) entity.rotation[row] = readVector();
        entity.boundsMin = readVector();
        entity.boundsMax = readVector();
        entity.boundingRadius = read<double>();
        entity.visible = read<int>() == 1;
        entity.name = read<CString>();
        if (readByte()) entity.machine = readBytes();
        // A machine that cannot be loaded is left out, and the entity is kept without one.
        if (!isMachine(entity.machine)) entity.machine.clear();
    }
    static bool isMachine(const std::vector<std::uint8_t>& bytes) {
        if (bytes.empty()) return false;
        R_MemoryFile file(bytes.data(), unsigned(bytes.size()), false);
        // Loading it on trial is the test; the machine made here is thrown away and the bytes are
        // copied unchanged. The load scope of KV_convertOldLevel() has to be open by now.
        try {
            E_FSM(nullptr, true, true).load(file);
            return true;
        } catch (const R_Exception*) {
            return false;
        }
    }

    // Until the first mesh.
    void readChildren(Entity& parent, int depth) {
        // readEntity() and this method call each other, so the limit also bounds the recursion on
        // a damaged file.
        if (depth >= KV_LevelEntity::MaximumDepth) R_throw<DamagedLevel>("its entities are nested too deep");
        // Once a mesh was met, the loops on the outer levels end here too, and the entities behind
        // it are not read.
        for (auto count = read<unsigned>(); count > 0 && m_firstMesh.IsEmpty(); --count) {
            Entity child;
            readEntity(child, depth);
            // What hangs on an entity that is left out goes with it.
            if (child.type) parent.children.push_back(std::move(child));
        }
    }
    void readEntity(Entity& entity, int depth) {
        const auto kind = read<unsigned>();
        switch (kind) {
        case OldMesh:
            readCommonRecord(entity);
            // The name must not stay empty, since an empty one means that no mesh has been met.
            // The type stays 0, so the mesh itself is not kept.
            m_firstMesh = entity.name.IsEmpty() ? CString("(without a name)") : entity.name;
            return;
        case OldNothing:
            return;
        case OldJumpPoint:
            // The extra number is in the file only with the flag; without it the second condition,
            // and so the read, is skipped.
            entity.type =
                m_flags & JumpPointsHaveKind && read<int>() == 1 ? KV_TYPE_WAYPOINT : KV_TYPE_JUMPPOINT;
            break;
        case OldTrigger:
            entity.type = KV_TYPE_TRIGGER;
            break;
        case OldEnemy:
            entity.type = KV_TYPE_ENEMY;
            break;
        case OldItem:
            entity.type = KV_TYPE_ITEM;
            break;
        case OldFSM:
            entity.type = KV_TYPE_FSM;
            break;
        case OldPointLight:
            entity.type = KV_TYPE_DYN_POINTLIGHT;
            break;
        // These stay without a type and are dropped later, but their record and children must
        // still be read to reach the next entity.
        case OldDropped:
        case OldDroppedToo:
            break;
        default:
            R_throw<DamagedLevel>("it holds an entity of no known kind");
        }
        if (kind != OldJumpPoint && kind != OldFSM) {
            entity.databaseName = read<CString>();
            entity.radius = read<double>();
        }
        if (kind == OldPointLight)
            for (std::uint8_t* part :
                 {&entity.colour.r, &entity.colour.g, &entity.colour.b, &entity.colour.a})
                *part = read<unsigned char>();
        readCommonRecord(entity);
        readChildren(entity, depth + 1);
    }

    // Writes the type, the common record, the data of the kind and then the children, each child
    // in the same way.
    void write(const Entity& entity) {
        m_out << entity.type;
        m_out.createChunk(0, EntityVersion);
        m_out << R_ULong(0) << entity.position << entity.rotation << entity.boundsMin << entity.boundsMax
              << entity.boundingRadius;
        m_out << entity.visible << false << false << false << true << entity.name << !entity.machine.empty();
        if (!entity.machine.empty()) {
            m_out << unsigned(entity.machine.size());
            m_out.write(entity.machine.data(), unsigned(entity.machine.size()));
        }
        m_out.closeChunk();
        writeSpecificData(entity);
        m_out << unsigned(entity.children.size());
        for (const Entity& child : entity.children) write(child);
    }
    void writeSpecificData(const Entity& entity) {
        if (entity.type == KV_TYPE_FSM) {
            m_out.createChunk(0, FSMVersion);
            m_out << 0.5;
            m_out.closeChunk();
        }
        // Jump points, waypoints, state machines and the level itself have no sphere record.
        if (entity.type != KV_TYPE_TRIGGER && entity.type != KV_TYPE_ENEMY && entity.type != KV_TYPE_ITEM &&
            entity.type != KV_TYPE_DYN_POINTLIGHT)
            return;
        m_out.createChunk(0, SphereVersion);
        m_out << entity.databaseName << entity.radius;
        m_out.closeChunk();
        if (entity.type == KV_TYPE_TRIGGER) KV_TriggerProperties().save(m_out);
        if (entity.type == KV_TYPE_DYN_POINTLIGHT) {
            const KV_DynPointlightProperties properties;
            m_out.createChunk(0, PointLightVersion);
            // The bytes become floats without being scaled: 255 is written as 255.0.
            for (const std::uint8_t part :
                 {entity.colour.r, entity.colour.g, entity.colour.b, entity.colour.a})
                m_out << float(part);
            m_out << properties.intensity << properties.falloff;
            m_out.closeChunk();
        }
    }

    CArchive& m_in;
    R_MemoryFile& m_out;
    unsigned m_flags = 0;
    CString m_firstMesh;
};

} // namespace

void KV_convertOldLevel(const CString& path, R_MemoryFile& level, CString& firstMesh) {
    const KV_LoadScope scope(KV_LoadScope::Level); // for the state machines
    // This constructor throws when the file cannot be opened. The archive is declared after the
    // file, so it is closed first.
    CFile file(path, CFile::modeRead);
    CArchive archive(&file, CArchive::load);
    // Set only when the conversion reaches its end; after an exception `level` may hold the part
    // written so far.
    firstMesh = Converter(archive, level).run();
}
