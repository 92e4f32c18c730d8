/*
 * Loads textures into a list on trial and, at the end of its life, takes back those that nobody
 * came to use. load reports its own errors, so callers just give up on null. The free functions
 * compare formats and turn the text of the diffuse row into file names and back.
 */
#include "kavro/properties/MaterialTextures.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/properties/MaterialOptions.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/Files.h"
#include "scenedoc/materials/TextureList.h"

KV_MaterialTextures::~KV_MaterialTextures() {
    // Textures that were in the list before are not in m_added, so they stay even if unused.
    for (const CString& file : m_added)
        if (KV_Texture* const texture = m_list.get(file); texture && !texture->isReferenced())
            m_list.remove(texture);
}

KV_Texture* KV_MaterialTextures::get(const CString& file) const { return m_list.get(file); }

KV_Texture* KV_MaterialTextures::load(const CString& file, const char* layer) {
    // Has to be asked before add, after which the file would be known in any case.
    const bool isKnown = m_list.get(file) != nullptr;
    const std::optional<platform::FileInfo> info = platform::fileInfo(file.GetString());
    CString text;
    // The file must exist on disk even if its texture is already in the list.
    if (!info || info->directory) {
        text.Format("Error setting %s texture file, file doesn't exist", layer);
    } else if (!m_list.add(file, false)) {
        text.Format("Error loading %s texture file", layer);
    } else {
        if (!isKnown) m_added.push_back(file);
        // The next file choice on the sheet starts in this folder, which fill asks for.
        MFC_KavroApp::accessPreferences().setTextureDirectory(getDirectoryFromPath(file));
        return m_list.get(file);
    }
    AfxMessageBox(text);
    return nullptr;
}

// Size is compared first, as it needs no image. If either image cannot be had, the formats count
// as different.
bool KV_haveSameFormat(const KV_Texture& a, const KV_Texture& b) {
    if (a.getWidth() != b.getWidth() || a.getHeight() != b.getHeight()) return false;
    const std::unique_ptr<G_Image> images[] = {a.getImage(), b.getImage()};
    if (!images[0] || !images[1]) return false;
    const auto compression = [](const G_Image& image) {
        // Pictures that are no DDS files have no such code, so 0 makes any two of them equal here.
        return image.isDdsFormat() ? image.getDdsHeader()->fourCC : 0;
    };
    return images[0]->isDdsFormat() == images[1]->isDdsFormat() &&
           compression(*images[0]) == compression(*images[1]) &&
           images[0]->hasAlpha() == images[1]->hasAlpha();
}

// Goes by the ending alone and ignores case, so "A.DDS" passes and an empty name doesn't.
bool KV_isDdsName(const CString& file) { return file.Right(4).CompareNoCase(".dds") == 0; }

std::vector<CString> KV_splitFileNames(const CString& names) {
    std::vector<CString> files;
    for (int start = 0, end; start < names.GetLength(); start = end + 1) {
        end = names.Find(';', start);
        if (end < 0) end = names.GetLength();
        // Empty parts are dropped: "a.dds;;b.dds;" gives two names, since the part at 6 has no
        // length and the loop ends at 13.
        if (end > start) files.push_back(names.Mid(start, end - start));
    }
    return files;
}

CString KV_joinFileNames(const std::vector<CString>& names) {
    CString joined;
    for (const CString& name : names) joined += (joined.IsEmpty() ? "" : ";") + name;
    return joined;
}
