#pragma once

class KV_Material;

// A counted use of a material by something that is painted with it.
class KV_MaterialUse {
public:
    KV_MaterialUse() = default;
    KV_MaterialUse(KV_Material* material) { set(material); }
    KV_MaterialUse(const KV_MaterialUse& other) { set(other.m_pMaterial); }
    KV_MaterialUse& operator=(const KV_MaterialUse& other) {
        set(other.m_pMaterial);
        return *this;
    }
    ~KV_MaterialUse() { set(nullptr); }

    void set(KV_Material* material);
    KV_Material* get() const { return m_pMaterial; }
    KV_Material* operator->() const { return m_pMaterial; }
    explicit operator bool() const { return m_pMaterial != nullptr; }

private:
    KV_Material* m_pMaterial = nullptr;
};
