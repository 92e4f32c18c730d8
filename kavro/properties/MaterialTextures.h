#pragma once

#include "platform/mfc/String.h"

#include <map>
#include <memory>
#include <vector>

class KV_Texture;
class KV_TextureList;

// For dialogs that open pictures.
inline constexpr char KV_pictureFilter[] =
    "Image files|*.tga; *.bmp; *.jpg; *.pcx; *.scx; *.dds|All Files (*.*)|*.*||";

// Textures that a sheet looks at, loaded into the document. Those that no material uses in the end leave it
// again.
class KV_MaterialTextures {
public:
    explicit KV_MaterialTextures(KV_TextureList& list) : m_list(list) {}
    ~KV_MaterialTextures();
    KV_MaterialTextures(const KV_MaterialTextures&) = delete;
    KV_MaterialTextures& operator=(const KV_MaterialTextures&) = delete;

    // Null, and the user is told which layer's file is missing or no picture.
    KV_Texture* load(const CString& file, const char* layer);
    KV_Texture* get(const CString& file) const; // one that is there, or null

private:
    KV_TextureList& m_list;
    std::vector<CString> m_added;
};

// Whether pictures can be the frames of one animation.
bool KV_haveSameFormat(const KV_Texture& a, const KV_Texture& b);
bool KV_isDdsName(const CString& file);
