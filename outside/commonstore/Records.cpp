/*
 * Turns blocks of a script into typed records. A constructor lists its variables in a table that
 * ends with an empty entry, each with the place to write to, a default where there is one, and a
 * type; parse fills them, and texts are then copied from fixed buffers into strings. Kinds with
 * lists or repeated blocks first check which blocks are there and then enter them one at a time
 * with an R_ScriptLock. Numbers go straight into members that have no initial value, so a new
 * member needs an entry in the table.
 */
#include "outside/commonstore/Records.h"

#include "bedrock/Script.h"

#include <climits>

// It is made during static initialization, so static objects of other source files cannot count on
// it while they are built.
R_SharedStringPool X_SharedDBAnimationContainer::sm_ReferenceNamePool(1024);

namespace {

// Where a script puts a text on its way into a record.
struct Text {
    char characters[256];

    // The entry keeps a pointer into this object, so the Text must stay in place until parse is
    // done.
    R_Script::Variables variable(const char* name, const char* defaultValue = nullptr) {
        return {name, characters, defaultValue, &R_Script::t_string, sizeof characters};
    }
};

// A record with lists has its name in the block [general] and each list in a block of its own.
std::string readGeneral(R_Script& record, std::initializer_list<const char*> lists) {
    // For the two lists of a skeleton this makes four entries: general, which must occur once, the
    // lists, which may each occur once or not at all, and the empty one that ends the table.
    std::vector<R_Script::Blocks> blocks = {{"general", 1, 1}};
    for (const char* list : lists) blocks.push_back({list, 0, 1});
    blocks.emplace_back();
    record.blockCheck(blocks.data(), false);
    // The name is read while the lock holds [general] and is copied out before the lock goes.
    const R_ScriptLock general(record, "general", 0);
    return X_SharedDBRecord(record).getName();
}

// readGeneral has let through one such block at most, so looking at block 0 is enough. The entries
// keep their order and their repeats; a missing block gives an empty list.
std::vector<std::string> readList(R_Script& record, const char* name) {
    std::vector<std::string> entries;
    if (record.count(name) == 0) return entries;
    const R_ScriptLock list(record, name, 0);
    for (unsigned i = 0; i < record.countLvalues(); ++i) entries.emplace_back(record.getLvalue(i));
    return entries;
}

// Reads each block of a name.
template <class Read> void forEach(R_Script& record, const char* name, Read&& read) {
    // The lock goes at the end of each pass, so count and the next lock work from the outer block
    // again.
    for (unsigned i = 0; i < record.count(name); ++i) {
        const R_ScriptLock block(record, name, i);
        read();
    }
}

template <class Record> X_SharedDBContainer<Record> named(const std::vector<std::string>& names) {
    // The range constructor of the vector builds each record from its string, although the
    // constructor of a record is explicit. The index of a record is thus its place in the list.
    return X_SharedDBContainer<Record>({names.begin(), names.end()});
}

} // namespace

X_SharedDBRecord::X_SharedDBRecord(const R_Script& block) {
    Text name;
    const R_Script::Variables variables[] = {name.variable("name"), {}};
    block.parse(variables, true);
    m_name = name.characters;
}

// The base starts empty and the name is read along with the rest, because the table of the base's
// own constructor knows nothing but the name.
X_SharedDBSurfaceMaterial::X_SharedDBSurfaceMaterial(const R_Script& block) {
    Text name;
    // Flags are kept as int because t_int writes one; the getters turn them into bool.
    const auto flag = [](const char* name, int& value, const char* defaultValue) {
        return R_Script::Variables{name, &value, defaultValue, &R_Script::t_int};
    };
    const R_Script::Variables variables[] = {
        name.variable("name"),
        flag("drawPolygons", m_drawPolygons, "yes"),
        flag("isMirror", m_isMirror, "no"),
        flag("isFresnel", m_isFresnel, "no"),
        flag("writesZBuffer", m_writesZBuffer, "yes"),
        flag("castNoShadows", m_castNoShadows, "no"),
        flag("doNotExport", m_doNotExport, "no"),
        {"sortPriority", &m_sortPriority, "0", &R_Script::t_int},
        {"detailOffset", &m_detailOffset, "0", &R_Script::t_unsigned},
        {"defaultMaxEdgeLength", &m_defaultMaxEdgeLength, "1000", &R_Script::t_float}, // splits no edge
        flag("bigProjectileCollides", m_bigProjectileCollides, "yes"),
        flag("smallProjectileCollides", m_smallProjectileCollides, "yes"),
        flag("smallProjectilePenetrates", m_smallProjectilePenetrates, "no"),
        flag("genericCollides", m_genericCollides, "yes"),
        flag("playerCollides", m_playerCollides, "yes"),
        flag("enemyCollides", m_enemyCollides, "yes"),
        flag("cameraCollides", m_cameraCollides, "yes"),
        flag("lineOfSightCollides", m_lineOfSightCollides, "yes"),
        {}};
    block.parse(variables, true);
    m_name = name.characters;
}

X_SharedDBPhysicalMaterial::X_SharedDBPhysicalMaterial(const R_Script& block) {
    Text name, decalName;
    const R_Script::Variables variables[] = {
        name.variable("name"),
        {"density", &m_density, "1000", &R_Script::t_float}, // kilograms in a cubic metre
        {"restitution", &m_restitution, "0.3", &R_Script::t_float},
        {"friction", &m_friction, "0.5", &R_Script::t_float},
        {"thicknessOfSurface", &m_thicknessOfSurface, "0.01", &R_Script::t_float},
        {"isHollow", &m_isHollow, "no", &R_Script::t_int},
        decalName.variable("decalName", ""),
        {}};
    block.parse(variables, true);
    m_name = name.characters;
    m_decalName = decalName.characters;
}

X_SharedDBAnimationContainer::X_SharedDBAnimationContainer(const std::vector<std::string>& names)
    : m_names(named<X_SharedDBRecord>(names)) {
    // The index is stored beside the name because sorting by pool id loses the order of the list.
    // If "idle" at place 1 has a lower id than "run" at place 0, the result is {idle, 1}, {run,
    // 0}. A short holds indices up to 32767.
    for (std::size_t i = 0; i < names.size(); ++i)
        m_references.emplace_back(sm_ReferenceNamePool.getSharedString(names[i].c_str()),
                                  static_cast<short>(i));
    std::sort(m_references.begin(), m_references.end(),
              [](const auto& a, const auto& b) { return a.first.getID() < b.first.getID(); });
}

// The base is built before the members, so the blocks have been checked by the time the list is
// read.
X_SharedDBSkin::X_SharedDBSkin(R_Script& block)
    : X_SharedDBRecord(readGeneral(block, {"animations"})), m_animations(readList(block, "animations")) {}

X_SharedDBSkeleton::X_SharedDBSkeleton(R_Script& block)
    : X_SharedDBRecord(readGeneral(block, {"upperBodyBones", "lowerBodyBones"})),
      m_upperBodyBones(readList(block, "upperBodyBones")),
      m_lowerBodyBones(readList(block, "lowerBodyBones")) {}

X_SharedDBRagdoll::X_SharedDBRagdoll(R_Script& block) {
    // At least one bone is required, while joints and remaps may be missing. Bones are read before
    // both, whatever the order in the script, because findBone searches the finished list.
    const R_Script::Blocks blocks[] = {
        {"general", 1, 1}, {"bone", 1, UINT_MAX}, {"joint", 0, UINT_MAX}, {"remap", 0, UINT_MAX}, {}};
    block.blockCheck(blocks, false);

    forEach(block, "general", [&] {
        Text name;
        const R_Script::Variables variables[] = {
            name.variable("name"),
            {"bulletImpulseMultiplier", &m_bulletImpulseMultiplier, "1", &R_Script::t_float},
            {}};
        block.parse(variables, true);
        m_name = name.characters;
    });
    forEach(block, "bone", [&] {
        Text name;
        // The table points into this local bone, which moves into the list after parse has filled
        // it.
        Bone bone;
        const R_Script::Variables variables[] = {
            name.variable("name"),
            {"massFraction", &bone.massFraction, nullptr, &R_Script::t_float}, // of the whole character
            {"restitution", &bone.restitution, "0", &R_Script::t_float},
            {"friction", &bone.friction, "0.5", &R_Script::t_float},
            {"inertiaScale", &bone.inertiaScale, "1", &R_Script::t_float}, // above 1 it is harder to turn
            {"capsuleStart", &bone.capsuleStart, "(0,0,0)", &R_Script::t_float3},
            {"capsuleEnd", &bone.capsuleEnd, "(0,0,0)", &R_Script::t_float3},
            {"capsuleRadius", &bone.capsuleRadius, "0", &R_Script::t_float},
            {}};
        block.parse(variables, true);
        bone.name = name.characters;
        m_bones.push_back(std::move(bone));
    });

    // Compares without regard to letter case and gives the place in m_bones, the first one if a
    // name repeats. With the bones Hips, Chest and Arm, "chest" gives 1. It is called while
    // forEach still holds the block, whose nesting goes into the error.
    const auto findBone = [&](const char* variable, const Text& name) {
        const auto bone = std::find_if(m_bones.begin(), m_bones.end(), [&](const Bone& bone) {
            return R_StringI(bone.name.c_str()) == name.characters;
        });
        if (bone == m_bones.end())
            R_throw<R_ScriptException_Parsing>(variable, block.staticNesting(), name.characters,
                                               "name of a bone");
        return static_cast<int>(bone - m_bones.begin());
    };
    forEach(block, "joint", [&] {
        Text parent, child;
        Joint joint;
        const R_Script::Variables variables[] = {
            parent.variable("parent"),
            child.variable("child"),
            {"start", &joint.start, "(0,0,0)", &R_Script::t_float3},
            {"end", &joint.end, nullptr, &R_Script::t_float3},
            {"bendAxis", &joint.bendAxis, "(1,0,0)", &R_Script::t_float3},
            {"minimumBend", &joint.minimumBend, "0", &R_Script::t_float},
            {"maximumBend", &joint.maximumBend, "0", &R_Script::t_float},
            {"swayAngle", &joint.swayAngle, "0", &R_Script::t_float},
            {"twistAngle", &joint.twistAngle, "0", &R_Script::t_float},
            {}};
        block.parse(variables, true);
        // The places stay right because no bone is added or moved after this point.
        joint.parent = findBone("parent", parent);
        joint.child = findBone("child", child);
        m_joints.push_back(joint);
    });
    forEach(block, "remap", [&] {
        Text from, to;
        const R_Script::Variables variables[] = {from.variable("from"), to.variable("to"), {}};
        block.parse(variables, true);
        // The result is not kept: the call is there to throw when the target is no bone of the
        // ragdoll. The source is not looked up, since a bone that takes no part is not in the
        // list.
        findBone("to", to);
        m_boneRemaps.push_back({from.characters, to.characters});
    });
}

// Each sound is a record made from its name alone, and its index follows the order of the script.
X_SharedDBSoundCategory::X_SharedDBSoundCategory(R_Script& block)
    : X_SharedDBRecord(readGeneral(block, {"sounds"})),
      m_sounds(named<X_SharedDBSound>(readList(block, "sounds"))) {}
