#pragma once

class KV_RenderTexture;

// How one batch of triangles is drawn. The kind, 0 to 20, decides how the textures are laid over each other;
// -1 leaves that as it is.
struct KV_MaterialState {
    enum Blend { Opaque = 0, Additive = 1, Alpha = 2 };
    static constexpr int Kinds = 21, Stages = 4;

    int kind = -1;
    KV_RenderTexture* textures[Stages] = {};
    int blend = Opaque;
    bool alphaTest = false;
    int alphaRef = 0;
    bool twoSided = false;
    bool zWrite = true;

    KV_MaterialState() = default;
    explicit KV_MaterialState(int kind);
    KV_MaterialState(Blend blend, bool zWrite) : blend(blend), zWrite(zWrite) {}
    bool operator==(const KV_MaterialState&) const = default;

    bool isBlended() const { return blend != Opaque; }
    void setTexture(int stage, KV_RenderTexture* texture) { textures[stage] = texture; }
    void setTwoSided(bool twoSides) { twoSided = twoSides; }
    void setAlphaRef(int reference) { alphaRef = reference; }
};
