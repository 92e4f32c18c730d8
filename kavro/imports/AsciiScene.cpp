/*
 * Reads an ASCII scene line by line into materials and meshes and stops at the first thing that is
 * missing. match() holds one line against a pattern, find() and findText() go forward until a line
 * fits, and the read methods ask for the fields one after another. There is no way back in the
 * text, so the order of these calls is the order the file must have. Materials come before meshes,
 * because triangles are checked against their number. At the end of a mesh, takeScale() moves its
 * scale into the vertices and keeps it for children that follow later.
 */
#include "kavro/imports/AsciiScene.h"

#include "bedrock/String.h"
#include "kavro/framework/OutputWindow.h"
#include "platform/mfc/File.h"

#include <algorithm>
#include <cctype>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <map>
#include <utility>

namespace {

constexpr char nameKey[] = " Name: \"";

const char* skipBlanks(const char* at) {
    while (std::isspace(static_cast<unsigned char>(*at))) ++at;
    return at;
}

// Reads as much of a line as a pattern of the scanf family matches, which here knows blanks, %d, %f and, with
// a star, what is skipped. Returns how many values came, and leaves `at` behind the match or null.
int match(const char*& at, const char* pattern, double* values = nullptr) {
    int count = 0;
    for (; *pattern; ++pattern) {
        if (*pattern == ' ') {
            at = skipBlanks(at);
        } else if (*pattern != '%') {
            // At the end of the line this compares the closing 0 with a character of the pattern,
            // which differs, so reading does not run past the line.
            if (*at++ != *pattern) return at = nullptr, count;
        } else {
            // With a star the value is read but not stored or counted; the type letter then stands
            // one further on.
            const bool keeps = *++pattern != '*';
            if (!keeps) ++pattern;
            at = skipBlanks(at);
            char* end = const_cast<char*>(at);
            double value = 0;
            if (*pattern == 's')
                while (*end && !std::isspace(static_cast<unsigned char>(*end))) ++end;
            else
                value = *pattern == 'd' ? double(std::strtol(at, &end, 10)) : std::strtof(at, &end);
            // Callers turn whole numbers back into int, so one that does not fit is no match.
            const bool fits = *pattern != 'd' || (value >= INT_MIN && value <= INT_MAX);
            if (end == at || !fits) return at = nullptr, count;
            at = end;
            if (keeps) values[count++] = value;
        }
    }
    return count;
}

class Reader {
public:
    // m_next points into m_text, so m_text has to be declared first: members are set up in the
    // order of their declaration.
    Reader(std::string text, KV_AsciiScene& scene)
        : m_text(std::move(text)), m_next(m_text.data()), m_scene(scene) {}

    bool read(CString& error) {
        double version;
        if (!find("Version: %d", 1, &version)) return false;
        if (!readMaterialBlock()) return error = "Material read error", false;
        int count;
        if (!readInteger("Meshes:%d", count)) return error = "Meshes not found", false;
        for (; count > 0; --count) {
            KV_AsciiScene::Mesh& mesh = m_scene.meshes.emplace_back();
            const char* const missing = readMesh(mesh);
            if (missing) return error = missing, false;
        }
        return true;
    }

private:
    // The next line, without its end; null after the last one.
    char* nextLine() {
        if (m_next == m_text.data() + m_text.size()) return nullptr;
        char* const line = m_next;
        char* const end =
            static_cast<char*>(std::memchr(line, '\n', std::size_t(m_text.data() + m_text.size() - line)));
        m_next = end ? end + 1 : m_text.data() + m_text.size();
        // The 0 in place of the newline makes the line a C string, on which match() and strcspn()
        // rely. A last line without a newline ends at the terminator of m_text. A carriage return
        // stays in the line.
        if (end) *end = 0;
        return line;
    }
    // Goes on to the next line that matches, whatever stands between. Returns how many values it has, 0 when
    // there is none. But a name begins the next material or mesh: then this one lacks something, and its
    // neighbour's must not be taken for it.
    int find(const char* pattern, int required, double* values) {
        while (const char* const line = nextLine()) {
            const char* at = line;
            // The count decides, not `at`: a triangle line that ends after its smoothing group has
            // 8 values and is enough, though match() sets `at` to null for the missing colours.
            if (const int count = match(at, pattern, values); count >= required) return count;
            at = line;
            if (m_inBlock && (match(at, nameKey), at)) return 0;
        }
        return 0;
    }
    bool findText(const char* key, CString& text, bool withBlanks) {
        while (const char* const line = nextLine()) {
            const char* at = line;
            // Something must follow the key on the same line. The closing quote is enough, so an
            // empty text between quotes is found and gives an empty string.
            if (match(at, key); at && *skipBlanks(at)) {
                if (!withBlanks) at = skipBlanks(at);
                // Behind the key, the text Old Wall" gives Old Wall with blanks and Old without
                // them.
                text = CString(at, int(std::strcspn(at, withBlanks ? "\"\r" : "\" \t\r")));
                return true;
            }
            at = line;
            if (m_inBlock && (match(at, nameKey), at)) return false;
        }
        return false;
    }
    bool readInteger(const char* pattern, int& value) {
        double read;
        const bool found = find(pattern, 1, &read);
        if (found) value = int(read);
        return found;
    }
    bool readFlag(const char* pattern, bool& flag) {
        int value;
        const bool found = readInteger(pattern, value);
        if (found) flag = value == 1;
        return found;
    }
    // Of several that are set the last one counts.
    bool readBlend(const char* pattern, DiffuseBlendType type, DiffuseBlendType& blend) {
        bool set;
        const bool found = readFlag(pattern, set);
        if (found && set) blend = type;
        return found;
    }
    bool readName(CString& name) {
        // Off during the search, so that a line with the key and nothing behind it is passed over
        // instead of ending the search. Once a name is found, the next name line is a border for
        // the fields.
        m_inBlock = false;
        m_inBlock = findText(nameKey, name, true);
        return m_inBlock;
    }

    bool readMaterialBlock() {
        int count;
        if (!readInteger("Materials:%d", count)) return false;
        for (; count > 0; --count) {
            KV_AsciiScene::Material& to = m_scene.materials.emplace_back();
            // The chain asks for the fields in the order of the file and ends at the first one
            // missing. The material then stays half filled, and the whole read fails.
            if (!(readName(to.name) && findText(" Category: \"", to.category, true) &&
                  readFlag(" AdultContent: %d", to.adultContent) && readFlag(" TwoSided: %d", to.twoSided) &&
                  findText(" DiffuseTexture: \"", to.diffuseTexture, false) &&
                  readBlend(" AlphaCompare: %d", BLEND_ALPHA_TEST, to.blendType) &&
                  readFlag(" AlphaEdgeBlend: %d", to.edgeBlend) &&
                  readInteger(" AlphaReference: %d", to.alphaReference) &&
                  readBlend(" SlowAlphaBlend: %d", BLEND_ALPHA, to.blendType) &&
                  readBlend(" Additive: %d", BLEND_ADD, to.blendType) &&
                  readBlend(" Detail: %d", BLEND_DETAIL, to.blendType) &&
                  findText(" DetailTexture: \"", to.detailTexture, false) &&
                  readFlag(" Reflection: %d", to.reflection) &&
                  findText(" ReflectionTexture: \"", to.reflectionTexture, false) &&
                  readFlag(" Gloss: %d", to.gloss) && findText(" GlossTexture: \"", to.glossTexture, false)))
                return false;
        }
        // Without this a further name line, from more materials than were counted, would end the
        // search for the meshes.
        m_inBlock = false;
        return true;
    }

    const char* readMesh(KV_AsciiScene::Mesh& mesh) {
        if (!readName(mesh.name)) return "Object name not found";
        if (!readMatrix(mesh)) return "Object matrix not found";
        if (!readMeshFlags(mesh)) return "Error in reading flags";
        if (!readVertices(mesh.vertices)) return "Error in reading vertices";
        if (!readUVs(mesh.uvs)) return "Error in reading UVs";
        if (!readTriangles(mesh)) return "Error in reading triangles";
        takeScale(mesh);
        return nullptr;
    }
    // An entity is only moved and turned. What is scaled or mirrored in the scene gets other corners instead,
    // and what hangs on it goes along.
    void takeScale(KV_AsciiScene::Mesh& mesh) {
        if (const auto parent = m_scales.find(mesh.getParentPath().GetString()); parent != m_scales.end()) {
            // The child's placement is relative to a parent whose scale went into its vertices, so
            // the child has to take that scale over itself.
            mesh.position *= parent->second;
            mesh.rotation *= parent->second;
        }
        const M_Matrix3d turn = KV_turnOf(mesh.rotation);
        m_scales.erase(mesh.name.GetString()); // another one may have had the name
        // KV_turnOf() gives back a matrix without scale unchanged, so the exact comparison is
        // enough, and rounding in the file does not touch the vertices.
        if (turn == mesh.rotation) return;
        // scale * turn gives the old matrix again, so a vertex that is scaled here and later
        // turned with the entity lands where the file puts it. A matrix that stretches x by 2 has
        // no turn, and vertex (1, 0, 0) becomes (2, 0, 0).
        const M_Matrix3d scale = mesh.rotation * turn.transposed();
        for (M_Vector3d& vertex : mesh.vertices) vertex *= scale;
        // This has to be asked before the rotation is replaced below, as the turn no longer has
        // the mirror. Swapping whole corners takes their UVs and colours along.
        if (mesh.rotation.determinant() < 0) // or all faces would look inwards
            for (KV_AsciiScene::Triangle& triangle : mesh.triangles)
                std::swap(triangle.corners[1], triangle.corners[2]);
        mesh.rotation = turn;
        m_scales[mesh.name.GetString()] = scale;
    }
    // strtof() also reads "inf" and "nan" and makes infinity of numbers too large for it; these
    // are refused here.
    bool findNumbers(const char* pattern, int count, double* values) {
        return find(pattern, count, values) &&
               std::all_of(values, values + count, [](double value) { return std::isfinite(value); });
    }
    bool readMatrix(KV_AsciiScene::Mesh& mesh) {
        double m[12];
        if (!findNumbers(" Matrix:[[%f,%f,%f],[%f,%f,%f],[%f,%f,%f],[%f,%f,%f]", 12, m)) return false;
        mesh.rotation = {m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8]};
        mesh.position = {m[9], m[10], m[11]};
        return true;
    }
    bool readMeshFlags(KV_AsciiScene::Mesh& mesh) {
        return readFlag(" Dynamic: %d", mesh.dynamic) && readFlag(" CastNoShadows: %d", mesh.castNoShadows) &&
               readFlag(" DoNotRender: %d", mesh.doNotRender) &&
               readFlag(" Collisions: %d", mesh.collisions) &&
               readFlag(" DO_BulletCollisions: %d", mesh.bulletCollisions) &&
               readFlag(" DO_CharacterCollisions: %d", mesh.characterCollisions) &&
               readFlag(" DO_BlockExplosions: %d", mesh.blockExplosions);
    }
    bool readVertices(std::vector<M_Vector3d>& vertices) {
        int count;
        if (!readInteger(" Vertices:%d", count)) return false;
        for (double v[3]; count > 0; --count) {
            // The number behind "Vertex" is passed over: the order of the lines alone gives a
            // vertex its index.
            if (!findNumbers(" Vertex%*d:[%f,%f,%f]", 3, v)) return false;
            vertices.push_back({v[0], v[1], v[2]});
        }
        return true;
    }
    bool readUVs(std::vector<M_Vector2d>& uvs) {
        int count;
        if (!readInteger(" UVs:%d", count)) return false;
        for (double uv[2]; count > 0; --count) {
            if (!findNumbers(" UV%*d:[%f,%f]", 2, uv)) return false;
            uvs.push_back({uv[0], uv[1]});
        }
        return true;
    }
    bool readTriangles(KV_AsciiScene::Mesh& mesh) {
        int count;
        if (!readInteger(" Triangles:%d", count)) return false;
        for (int number = 1; number <= count; ++number) {
            double v[17];
            std::fill_n(v + 8, 9, 127); // for colours that are not there
            const int values = find(" %*s Vertices:[%d,%d,%d] UVs:[%d,%d,%d] Material:%d SmoothingGroup:%d "
                                    "Color:[[%d,%d,%d],[%d,%d,%d],[%d,%d,%d]",
                                    8, v);
            if (!values) return false;
            // One triangle without colours settles it for the whole mesh, whatever the later ones
            // have.
            mesh.coloured = mesh.coloured && values > 8;
            if (!addTriangle(mesh, v)) {
                CString text;
                text.Format("Static geometry import: invalid triangle (%d) in object %s", number,
                            mesh.getEntityName().GetString());
                KV_OutputWindowController::instance().error(text);
                return false;
            }
        }
        return true;
    }
    // Files count from 1.
    bool addTriangle(KV_AsciiScene::Mesh& mesh, const double* v) {
        const auto isIndex = [](double index, const auto& list) {
            return index >= 1 && index <= double(list.size());
        };
        // Added before it is checked, so a refused triangle stays in the list half filled; the
        // read fails then.
        KV_AsciiScene::Triangle& triangle = mesh.triangles.emplace_back();
        for (int corner = 0; corner < 3; ++corner) {
            if (!isIndex(v[corner], mesh.vertices) || !isIndex(v[3 + corner], mesh.uvs)) return false;
            const auto colour = [&](int part) {
                // The step through int gives values outside a byte a defined result: 256 becomes 0
                // and -1 becomes 255.
                return static_cast<std::uint8_t>(static_cast<int>(v[8 + 3 * corner + part]));
            };
            triangle.corners[std::size_t(corner)] = {
                int(v[corner]) - 1, int(v[3 + corner]) - 1, {colour(0), colour(1), colour(2)}};
        }
        if (!isIndex(v[6], m_scene.materials)) return false;
        triangle.material = int(v[6]) - 1;
        triangle.smoothingGroup = int(v[7]);
        const auto& [a, b, c] = triangle.corners;
        // Corners 5, 5, 7 span no area, so a repeated vertex makes the triangle invalid.
        return a.vertex != b.vertex && b.vertex != c.vertex && c.vertex != a.vertex;
    }

    std::string m_text;
    char* m_next;
    KV_AsciiScene& m_scene;
    std::map<R_StringI, M_Matrix3d> m_scales; // of the meshes so far that have one, by their names
    bool m_inBlock = false;                   // behind the name of a material or mesh
};

} // namespace

CString KV_AsciiScene::Mesh::getEntityName() const {
    const std::size_t at = std::string_view(name).rfind("::");
    // The last separator counts: "House::Room::Table" is the entity "Table" with the parent path
    // "House::Room".
    return at == std::string_view::npos ? name : name.Mid(int(at) + 2);
}

CString KV_AsciiScene::Mesh::getParentPath() const {
    const std::size_t at = std::string_view(name).rfind("::");
    return at == std::string_view::npos ? CString() : name.Left(int(at));
}

bool KV_AsciiScene::read(std::string text, CString& error) {
    return Reader(std::move(text), *this).read(error);
}

M_Matrix3d KV_turnOf(const M_Matrix3d& placement) {
    constexpr double rounding = 1e-3; // of files with few digits
    const double volume = placement.determinant();
    // A matrix times its transpose is the identity when its rows have length 1 and stand at right
    // angles. A mirror passes this too, which is why the volume must also be positive.
    const M_Matrix3d change = placement * placement.transposed() - M_Matrix3d();
    if (volume > 0 && change[0].maxNorm() + change[1].maxNorm() + change[2].maxNorm() < rounding)
        return placement;
    const double box = placement[0].length() * placement[1].length() * placement[2].length();
    // Measured against the row lengths, the test does not depend on size: a uniform scale of 0.001
    // has volume and box both 1e-9 and is not flat. The negation also catches a row of zeros,
    // where 0 > 0 fails.
    if (!(std::abs(volume) > 1e-6 * box)) return {}; // it is flat
    M_Matrix3d turn = placement;
    turn.orthonormalize();
    // Turning one row round changes the sign of the determinant, so a mirror becomes a turn.
    if (volume < 0) turn[2] = -turn[2];
    return turn;
}

bool KV_readTextFile(const char* path, std::string& text) {
    CFile file;
    if (!file.Open(path, CFile::modeRead)) return false;
    text.resize(std::size_t(file.GetLength()));
    // Cuts the text to the bytes that were really read.
    text.resize(file.Read(text.data(), unsigned(text.size())));
    return true;
}
