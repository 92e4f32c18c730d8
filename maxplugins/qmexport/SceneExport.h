#pragma once

#include "maxplugins/qmexport/ExportOptions.h"
#include "models/records/AnimationChunks.h"
#include "models/records/MaterialChunks.h"
#include "models/records/MeshChunk.h"
#include "models/records/SceneChunks.h"
#include "models/records/SkinChunk.h"
#include "platform/max/Interface.h"

#include <map>
#include <set>

class QMMaterial;
class QMTexture;

// Writes the open scene as a model file, and the skins of its meshes as a file beside it. One object holds
// all that an export needs to know; each source file has one of its duties:
//
//     SceneExport.cpp      the order of the steps, and what the user is told
//     SceneWalk.cpp        the tree of nodes: which are exported, under which parent, and where they stand
//     SceneObjects.cpp     cameras, lights, helpers and the scene's colours
//     MeshExport.cpp       meshes, with MeshArrays
//     SkinWeights.cpp      which bones carry their vertices
//     MaterialExport.cpp   materials, and the files of their textures
//     AnimationExport.cpp  movement and light over time, with KeyTrack
//
// Whatever is wrong becomes a line that begins "ERROR: ". The export then ends without a file.
class QMSceneExport : public max::SceneExport {
public:
    int ExtCount() override { return 1; }
    const char* Ext(int n) override { return n ? "" : "qm2"; }
    const char* LongDesc() override { return "QM Scene Exporter"; }
    const char* ShortDesc() override { return "QM Exporter"; }
    const char* AuthorName() override { return "The Zorvel tools team"; }
    const char* CopyrightMessage() override { return "Part of the Zorvel tools"; }
    const char* OtherMessage1() override { return ""; }
    const char* OtherMessage2() override { return ""; }
    unsigned Version() override { return 110; }
    void ShowAbout(HWND parent) override;
    // 0 when something was wrong or a file could not be written. Without prompts nothing waits for the user.
    int DoExport(const char* name, max::ExpInterface* ei, max::Interface* ip, BOOL suppressPrompts,
                 DWORD options) override;

private:
    // The driver.
    void reset(const char* name, max::Interface* ip);
    void convertScene();
    bool save(const char* name);
    void addMessage(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void addError(const char* format, ...) __attribute__((format(printf, 2, 3))); // without its "ERROR: "
    void showExportInfo();

    // The tree.
    void prepareNode(max::INode* node);
    bool convertNode(max::INode* node);
    void showProgress(const char* title, const max::INode* node);
    bool isNodeExported(const max::INode* node) const;
    static bool isGeometry(max::Object* object); // false for null
    max::INode* findExportedParent(const max::INode* node) const;
    max::Object* evaluate(const max::INode* node) const; // at the export's start; null for an empty node
    static std::string classNameOf(max::Object* object);
    max::Matrix3 getNodeWorldTransform(const max::INode* node, max::TimeValue t) const;
    max::Matrix3 getNodeExportTransform(const max::INode* node, max::TimeValue t) const;
    void fillNodeRecord(QM2::NodeChunk& record, const max::INode* node) const;

    // Single objects.
    void convertEnvironment();
    void convertHelper(const max::INode* node);
    void convertLight(const max::INode* node);
    void exportCamera(const max::INode* node);

    // Meshes.
    void exportMesh(max::INode* node);
    max::Matrix3 getObjectOffset(const max::INode* node) const;
    // True when the node repeats what another one has written.
    bool exportInstance(const max::INode* node, const max::Object* object);
    std::vector<int> getFaceMaterials(QM2::Vector<R_String>& names, const max::Mesh& mesh,
                                      max::Mtl* nodeMaterial) const;
    void addSkin(const max::INode* node, const std::vector<int>& sources);

    // Skins.
    using Influences = std::vector<std::pair<int, float>>; // bone and weight
    static max::Modifier* findPhysiqueModifier(const max::INode* node);
    void collectSkinWeights(max::INode* node);
    void checkNotSkinned();
    int getBoneIndex(const max::INode* bone);
    void addBones(const max::INode* node, int boneAbove);

    // Materials.
    void collectMaterials(const max::INode* node);
    void convertMaterials();
    void fillMaterialRecord(QM2::QMMaterialChunk& record, QMMaterial& material);
    void fillTextureLayer(QM2::TextureLayerChunk& layer, QMTexture& texture);
    void copyTexture(const std::string& destination, const std::string& source);

    // Animations.
    struct SampleRange {
        max::TimeValue start, end;         // of all samples
        max::TimeValue usedStart, usedEnd; // outside the node stands still
        int frames;
        unsigned loopToFrame;
    };
    bool exportAnimations(max::INode* node);
    SampleRange sampleRange(const max::INode* node, DWORD flags, bool warns);
    max::TimeValue sampleTime(const SampleRange& range, int frame) const;
    void fillAnimationHeader(QM2::AnimationHeaderChunk& header, const max::INode* node) const;
    // What changes after the last frame that a key can have would play wrongly.
    bool checkLastFrame(const max::INode* node, int frame);
    void exportKeyframeAnimation(const max::INode* node);
    void exportLightAnimation(const max::INode* node);
    template <class Record> void exportLightAnimation(const max::INode* node, Record record);

    max::Interface* m_ip = nullptr;
    bool m_suppressPrompts = false;
    QMExportOptions m_options;
    std::string m_exportPath, m_fileName; // the model's folder, and its name without an ending
    int m_iTicksPerFrame = 1;             // of the scene
    max::TimeValue m_startTime = 0;

    bool m_bErrors = false;
    std::vector<std::string> m_vecMessages;
    int m_iNodesDone = 0, m_iNodeCount = 0;

    R_MemoryFile m_outputFile{8192};
    std::set<std::string> m_names;

    // Geometry that other nodes may refer to: only with the same place in its node and the same material it
    // looks the same.
    struct WrittenObject {
        std::string node;
        max::Matrix3 offset;
        const max::Mtl* material;
    };
    std::map<const max::Object*, std::vector<WrittenObject>> m_writtenObjects;

    std::map<const max::INode*, std::vector<Influences>> m_skinWeights; // for each vertex
    std::vector<std::string> m_notSkinned;                              // nodes beside the skinned ones
    std::map<const max::INode*, int>
        m_bones; // other nodes have the number of the nearest one; -1 without any
    QM2::SkinChunk m_skin;

    std::map<const max::Mtl*, int> m_materialIndices;
    std::vector<max::Mtl*> m_materials;
    std::map<std::string, std::string> m_copiedTextures; // by destination
};
