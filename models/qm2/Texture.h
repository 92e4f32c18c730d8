#pragma once

#include "bedrock/String.h"

#include <memory>

class P_Map;

namespace QM2 {

class QM_Texture;

// May change a texture's settings before the device gets it.
class QM_TextureCallback {
public:
    virtual ~QM_TextureCallback() = default;
    virtual void operator()(P_Map* map, const QM_Texture& texture) = 0;
};

// One picture of a material. It is looked for in a list of folders, and all that show the same picture share
// it.
class QM_Texture {
public:
    struct CreateInfo {
        R_String fileName, alphaFileName; // the second gives the alpha; empty for none
        int mipmapCount = 0;              // 0 for all, 1 for none
    };

    QM_Texture() = default;
    // Throws QM_Exception_TextureNotFound, and what a damaged picture does.
    explicit QM_Texture(const CreateInfo& info);

    P_Map* getMap() const { return m_map.get(); }
    const R_String& getFilename() const { return m_info.fileName; }
    const R_String& getAlphaFilename() const { return m_info.alphaFileName; }
    const R_String& getPath() const { return m_path; } // where the files were found
    const R_String& getAlphaPath() const { return m_alphaPath; }
    int getMipmapCount() const { return m_info.mipmapCount; }

    void addToTextureMemory() const;
    void removeFromTextureMemory() const;

    // --- for all textures
    static void addTexturePath(const R_String& folder);
    static void clearTexturePathList();
    static unsigned getTexturePathCount();
    static const R_String& getTexturePath(unsigned index);
    // The first file of that name in the folders, else the name itself. Empty when there is none.
    static R_String findFileFromGlobalPathList(const R_String& fileName);

    static void setCallback(QM_TextureCallback* callback) { sm_callback = callback; }
    static QM_TextureCallback* getCallback() { return sm_callback; }

private:
    std::shared_ptr<P_Map> findMap() const;
    std::shared_ptr<P_Map> loadMap() const;

    static QM_TextureCallback* sm_callback;

    CreateInfo m_info;
    R_String m_path, m_alphaPath;
    std::shared_ptr<P_Map> m_map;
};

} // namespace QM2
