/*
 * Lays out a near-square grid of equal rooms and furnishes each through a RoomBuilder. Doorways
 * are gathered first, because addRoom() cuts all of a room's doorways at once and some lead to
 * neighbours that come later; exits follow when both rooms of a pair exist. Rooms are recentred
 * last, since everything before gives places in level coordinates.
 */
#include "samples/levels/Levels.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/LevelEntityMesh.h"

#include <cmath>
#include <string>
#include <vector>

namespace {

using Vector = M_Vector3d;

constexpr double Size = 6, Height = 3;
const Vector CrateSize(1, 0.8, 1);

} // namespace

void buildRooms(KV_Document& document, int count) {
    RoomBuilder builder(document);
    builder.lightmapResolution = 1; // or a large level would be lightmaps above all
    // 11 rooms make 4 columns, in rows of 4, 4 and 3; room 5 has its corner at (6, 0, 6).
    const int columns = static_cast<int>(std::ceil(std::sqrt(count)));
    const auto cornerOf = [&](int room) { return Vector(room % columns, 0, room / columns) * Size; };

    struct Passage {
        int behind, ahead;
        Doorway doorway;
    };
    std::vector<Passage> passages;
    std::vector<std::vector<Doorway>> doorways(count);
    const auto join = [&](int behind, int ahead, const Doorway& doorway) {
        passages.push_back({behind, ahead, doorway});
        doorways[behind].push_back(doorway);
        doorways[ahead].push_back(doorway);
    };
    for (int i = 0; i < count; ++i) {
        const Vector corner = cornerOf(i);
        // A room joins only those to its left and in the row before, so no pair comes twice.
        if (i % columns > 0) join(i - 1, i, {corner + Vector(0, 0, Size / 2), -Vector::unitZ()});
        if (i >= columns) join(i - columns, i, {corner + Vector(Size / 2, 0, 0), Vector::unitX()});
    }

    std::vector<KV_LevelEntityMesh*> rooms;
    for (int i = 0; i < count; ++i) {
        // The crate ends 1.5 from the corner, short of the doorways, which span 2 to 4.
        const Vector corner = cornerOf(i), crate = corner + Vector(0.5, 0, 0.5);
        const std::string name = "Room" + std::to_string(i);
        rooms.push_back(
            builder.addRoom(name.c_str(), corner, corner + Vector(Size, Height, Size), doorways[i]));
        builder.addLamp(*rooms[i], corner + Vector(Size / 2, Height, Size / 2));
        builder.addBox(*rooms[i], "Crate", crate, crate + CrateSize, builder.planks);
    }
    for (const Passage& passage : passages)
        builder.connect(*rooms[passage.behind], *rooms[passage.ahead], passage.doorway);
    for (KV_LevelEntityMesh* room : rooms) room->relocateCenter(KV_Mesh::SnapStep);
    document.accessPlayer()->setPosition({Size / 2, 0, Size / 2});
}
