#pragma once

class KV_RenderTexture;

// How the textures of a surface are laid over each other. What reflects has the number of Reflecting, plus 1
// with alpha test or 2 with edge blending, plus 3 with gloss, plus 6 when it reflects a cube map; the
// functions below know that. The game has numbers of its own (X_LevelMaterialInfo::Template).
enum class KV_SurfaceKind : int {
    Unset = -1, // leaves the textures as they are laid
    Plain,
    AlphaTest,
    AlphaBlend,
    EdgeBlend,
    Additive,
    Detail,
    Exit,
    Trigger,
    NoMaterial,
    Reflecting
};

constexpr int KV_SurfaceKindCount = 21;

// What stands beyond Reflecting; less than 0 where nothing reflects.
constexpr int reflectionOf(KV_SurfaceKind kind) {
    return static_cast<int>(kind) - static_cast<int>(KV_SurfaceKind::Reflecting);
}
constexpr bool isReflecting(KV_SurfaceKind kind) { return reflectionOf(kind) >= 0; }
constexpr bool hasGloss(KV_SurfaceKind kind) { return isReflecting(kind) && reflectionOf(kind) / 3 % 2 == 1; }
constexpr bool isCube(KV_SurfaceKind kind) { return reflectionOf(kind) >= 6; }

// Alpha blending, addition and detail give way to the reflection.
constexpr KV_SurfaceKind withReflection(KV_SurfaceKind kind, bool gloss, bool cube) {
    const int edge = kind == KV_SurfaceKind::AlphaTest ? 1 : kind == KV_SurfaceKind::EdgeBlend ? 2 : 0;
    return KV_SurfaceKind(static_cast<int>(KV_SurfaceKind::Reflecting) + edge + 3 * gloss + 6 * cube);
}
constexpr KV_SurfaceKind withoutReflection(KV_SurfaceKind kind) {
    constexpr KV_SurfaceKind kinds[] = {KV_SurfaceKind::Plain, KV_SurfaceKind::AlphaTest,
                                        KV_SurfaceKind::EdgeBlend};
    return isReflecting(kind) ? kinds[reflectionOf(kind) % 3] : kind;
}

// How one batch of triangles is drawn.
struct KV_MaterialState {
    enum Blend { Opaque = 0, Additive = 1, Alpha = 2 };
    static constexpr int Stages = 4;

    KV_SurfaceKind kind = KV_SurfaceKind::Unset;
    KV_RenderTexture* textures[Stages] = {};
    int blend = Opaque;
    bool alphaTest = false;
    int alphaRef = 0;
    bool twoSided = false;
    bool zWrite = true;

    KV_MaterialState() = default;
    explicit KV_MaterialState(KV_SurfaceKind kind);
    KV_MaterialState(Blend blend, bool zWrite) : blend(blend), zWrite(zWrite) {}
    bool operator==(const KV_MaterialState&) const = default;

    bool isBlended() const { return blend != Opaque; }
    void setTexture(int stage, KV_RenderTexture* texture) { textures[stage] = texture; }
    void setTwoSided(bool twoSides) { twoSided = twoSides; }
    void setAlphaRef(int reference) { alphaRef = reference; }
};
