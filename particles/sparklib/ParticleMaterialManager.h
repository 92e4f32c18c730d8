#pragma once

#include "particles/sparklib/MaterialEntry.h"

#include <array>
#include <map>
#include <tuple>
#include <vector>

class R_MemoryFile;

// Puts the pictures of each particle set into as few textures as the driver allows, and makes their
// materials. A set whose pictures all lie in the textures of an earlier one, for the same blend modes, shares
// these.
//
// It exists while a PS_System does.
class PS_ParticleMaterialManager {
public:
    // --- for programs
    // Textures that are made from now on are saved too: "PSCombination01.tga" and so on, with the path before
    // the name as it is.
    static void saveCombinedImages(bool save) { sm_saveCombinedImages = save; }
    static void setCombinedImageSavePath(const std::string& path) { sm_savePath = path; }
    // Frees the pictures as they were read. Sets that come later decode theirs anew.
    static void flushMaterialLoadCache();
    // Forgets those that belong to no set any more, as editors read new ones for hours.
    static void forgetUnusedPictures();

    // --- for sets while they are read
    using Entry = std::shared_ptr<const PS_MaterialEntry>;

    // The pictures that one set asks for.
    class Requests {
    public:
        explicit Requests(PS_ParticleMaterialManager& manager) : m_manager(manager) {}

        // Reads the picture of a frame, with its alpha. The place is filled when all are combined, and must
        // not move until then.
        void read(R_MemoryFile& file, PS_BlendMode blendMode, Entry& place);
        void combine(const char* fileName);

    private:
        friend PS_ParticleMaterialManager;
        struct Request {
            Entry* place;
            PS_BlendMode blendMode;
            const PS_Picture *color, *alpha;
        };

        const PS_Picture* readPicture(R_MemoryFile& file);

        PS_ParticleMaterialManager& m_manager;
        std::vector<Request> m_requests;
        std::map<std::string, const PS_Picture*> m_carried; // a set holds the bytes of each name once
        std::vector<char> m_bytes;
    };

    static std::shared_ptr<PS_ParticleMaterialManager> get();
    PS_ParticleMaterialManager();

private:
    // What was made for one set, by the names of the colour pictures. The particles own the entries.
    using Group = std::multimap<std::string, std::weak_ptr<PS_MaterialEntry>>;
    using Entries = std::vector<std::shared_ptr<PS_MaterialEntry>>;

    static std::shared_ptr<PS_MaterialEntry> find(const Group& group, const Requests::Request& request);
    static bool share(const Group& group, const std::vector<Requests::Request>& requests);

    const PS_Picture* getPicture(const std::string& name, const std::vector<char>& bytes);
    void makeTextures(const Entries& entries, const char* fileName);
    std::shared_ptr<PS_CombinedTexture> makeTexture(PS_BlendMode blendMode, G_Image& color,
                                                    const G_Image* alpha, const char* fileName);

    static bool sm_saveCombinedImages;
    static std::string sm_savePath;

    std::array<P_Material, 4> m_templates;                                              // by blend mode
    std::map<std::tuple<std::string, std::size_t, std::size_t>, PS_Picture> m_pictures; // name, size, hash
    std::vector<Group> m_groups;
    int m_savedTextures = 0;
};
