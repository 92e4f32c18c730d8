/*
 * Tests how a particle takes its lists of pictures from a script, and how opening a document
 * repeats that import. The fixture lays small files in a temporary folder, because the import
 * looks for the pictures that a script names. Most tests write a script there as fire.pml, import
 * it into a particle and compare its fields, or the bytes it stores, with what is expected. The
 * later ones save a whole effect, change or move the files, and open it again.
 */
#include "bedrock/File.h"
#include "bedrock/Script.h"
#include "particles/sparkedit/model/tests/Effects.h"
#include "testkit/Errors.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct ContainerScript : testing::Test {
    ContainerScript() {
        // The setting is shared by the whole program, so the destructor has to put 1 back for the
        // tests that follow.
        R_File::setArchiveHandling(0);
        for (const std::string name : {"a", "b", "c", "more/d"}) {
            for (const char* blur : {"_b0", "_b1"}) {
                folder.write(name + blur + ".tga", makeTga(9));
                // The alpha prefix goes before the file's own name, not before its folder. For
                // "more/d" the slash is at 4, so file is 5 and the result is "more/m_d_b0.pcx".
                // Without a slash, npos + 1 wraps to 0 and the prefix comes first, as in
                // "m_a_b0.pcx".
                const std::size_t file = name.find('/') + 1;
                folder.write(name.substr(0, file) + "m_" + name.substr(file) + blur + ".pcx", "");
            }
        }
        // This picture has neither a blur number in its name nor an alpha file, which some of the
        // scripts below rely on.
        folder.write("single.tga", makeTga(9));
    }
    ~ContainerScript() override { R_File::setArchiveHandling(1); }

    // Writes the script over the last one and returns the text of the error, which is empty when
    // the import succeeds.
    std::string import(const std::string& script, const char* block = "", CString* summary = nullptr) {
        const std::string file = folder.write("fire.pml", script);
        return testkit::errorOf([&] { particle.importBitmaps(file.c_str(), block, summary); });
    }

    testkit::TemporaryFolder folder;
    PSE_Particle particle;
};

constexpr char twoContainers[] = "[Settings] BlendingMode = alpha; AlphaPrefix = m_; BlurStages = 2;"
                                 "[Container] a; b; c; [Container] a; more\\d;";

TEST_F(ContainerScript, NamesThePicturesOfAParticle) {
    CString summary;
    EXPECT_EQ(import(twoContainers, "", &summary), "");
    // The first container has 3 names with 2 blur stages, each as a picture and an alpha file: 3 *
    // 2 * 2 = 12.
    EXPECT_EQ(summary, "Bitmap filenames imported:\n(#References * #Blurs * Alpha)\n\n"
                       "Container 1: 3 * 2 * 2 = 12 bitmaps\nContainer 2: 2 * 2 * 2 = 8 bitmaps\n");
    const PSE_Particle::Bitmaps& bitmaps = particle.bitmaps;
    EXPECT_THAT(bitmaps.containers, ElementsAre(ElementsAre("a", "b", "c"), ElementsAre("a", "more\\d")));
    EXPECT_EQ(bitmaps.getName("more\\d", 1), "more\\d_b1.tga");
    EXPECT_EQ(bitmaps.getAlphaName("more\\d", 1), "more\\m_d_b1.pcx");
    EXPECT_EQ(bitmaps.getAlphaName("a", 0), "m_a_b0.pcx");
    EXPECT_EQ(particle.containerFile, "fire.pml");
    EXPECT_THAT(std::string(particle.bitmapDirectory), EndsWith(folder.path().filename().string()));
    EXPECT_TRUE(platform::fileInfo(particle.bitmapDirectory));
}

// Only the chosen block counts: "single" from the other one must not appear. The script writes
// "Large" and the caller "large", and the block names are listed in lower case.
TEST_F(ContainerScript, CanHoldSeveralBlocks) {
    const std::string script = "[Small] { [Settings] BlendingMode = additive; [Container] single; }"
                               "[Large] { [Settings] BlurStages = 2; [Container] a; b; }";
    EXPECT_EQ(import(script, "large"), "");
    EXPECT_THAT(particle.bitmaps.containers, ElementsAre(ElementsAre("a", "b")));
    EXPECT_EQ(particle.containerBlock, "large");
    EXPECT_THAT(PSE_Particle::getContainerBlocks(R_Script((folder / "fire.pml").c_str())),
                ElementsAre("small", "large"));
}

TEST_F(ContainerScript, ChangesNothingWhenSomethingIsWrong) {
    ASSERT_EQ(import(twoContainers), "");
    // A good import comes first, so that there are pictures and settings that a failed one could
    // spoil.
    const Bytes before = PSE_store(particle);
    // Each script is paired with the beginning of its message. In some of them a sound [Container]
    // precedes the faulty one, so an import that stored containers while still reading would be
    // noticed.
    const std::pair<const char*, const char*> faults[] = {
        {"[Settings] BlendingMode = blended;", "Parameter \"BlendingMode\" can only take values\n"},
        {"[Settings] Extension = .GIF;", "Parameter \"Extension\" can only take values\n"},
        {"[Settings] AlphaExtension = .SCX;", "Parameter \"AlphaExtension\" can only take values\n"},
        {"[Settings] BlurStages = 9;", "Parameter \"Blur\" can only take integer values\n"},
        {"[Settings] BlurStages = two;", "Parameter \"Blur\" can only take integer values\n"},
        {"[Settings] AlphaReference = 256;", "Parameter \"AlphaReference\" can only take integer values\n"},
        {"[Settings] BlendingMode = additive; [Container] ;",
         "Empty image list in [Container] block number 1\n"},
        {"[Settings] BlendingMode = additive; [Container] single; b = 2;",
         "[Container] block number 1 can't contain assignments\n"},
        {"[Settings] BlendingMode = additive; [Container] single; [Container] a.tga;",
         "[Container] block number 2 contains invalid format string [0] \"a.tga\"\n"},
        {"[Settings] BlendingMode = additive; [Container] more\\;",
         "[Container] block number 1 contains invalid format string [0] \"more\\\"\n"},
        {"[Settings] BlendingMode = alpha; [Container] single;",
         "File \"single.pcx\" referred to from block 1\n"},
        {"[Settings] BlendingMode = additive; BlurStages = 3; [Container] a;",
         "File \"a_b2.tga\" referred to from block 1\n"},
        {"[Container] a;", "R_Script: Block \"settings\" has to appear at least\n1 times"},
        {"[Settings] BlendingMode = additive; [Other] a;", "R_Script: A block \"other\" should not exist"},
    };
    for (const auto& [script, message] : faults) {
        EXPECT_THAT(import(script), StartsWith(message)) << script;
        // The bytes cover all that a document keeps of the particle, so a half-finished import
        // shows here whichever field it touched.
        EXPECT_EQ(PSE_store(particle), before) << script;
    }
    // Without BlurStages in the script, both the numbered and the plain name are tried, and the
    // message gives both.
    EXPECT_THAT(import("[Settings] BlendingMode = additive; [Container] gone;"),
                EndsWith("but neither \"gone_b0.tga\" nor \"gone.tga\" were found!"));
}

TEST_F(ContainerScript, IsReadAgainWhenADocumentIsOpened) {
    PSE_Configuration effect;
    effect.particles.push_back(std::make_unique<PSE_Particle>());
    PSE_Particle& fire = *effect.particles.front();
    fire.name = "Fire";
    fire.importBitmaps(folder.write("fire.pml", "[Settings] BlurStages = 2; [Container] a;").c_str(), "",
                       nullptr);
    const Bytes saved = PSE_store(effect);

    // The script changes after the effect was saved, so the saved list and the script now disagree
    // and the result tells which one was used.
    folder.write("fire.pml", "[Settings] BlurStages = 2; [Container] b; c;");
    CString errors;
    loadEffect(effect, saved, true, &errors);
    EXPECT_EQ(errors, "");
    EXPECT_THAT(effect.particles[0]->bitmaps.containers, ElementsAre(ElementsAre("b", "c")));
    // Without the import flag the saved list counts, even though the script still names b and c.
    loadEffect(effect, saved); // as undo does
    EXPECT_THAT(effect.particles[0]->bitmaps.containers, ElementsAre(ElementsAre("a")));

    std::filesystem::remove(folder / "fire.pml");
    // A missing script does not stop the document from opening. It is reported under the
    // particle's name, and the pictures saved with the particle remain, as the comparison of the
    // bytes shows.
    loadEffect(effect, saved, true, &errors);
    EXPECT_THAT(std::string(errors), StartsWith("Bitmap loading errors:\r\nFire: File "));
    EXPECT_THAT(std::string(errors), EndsWith("not found\r\n"));
    EXPECT_EQ(PSE_store(effect), saved);
}

TEST_F(ContainerScript, MayLieBesideTheDocument) {
    folder.write("art/fire.pml", "[Settings] BlurStages = 1; [Container] flame;");
    folder.write("art/flame.tga", makeTga(1));
    folder.write("art/hall.qm", "");
    PSE_Configuration effect;
    effect.particles.push_back(std::make_unique<PSE_Particle>());
    effect.particles.front()->containerBlock = " [fire.pml]";
    effect.particles.front()->containerFile = "fire.pml";
    // The directory and the scene script are given relative to the document, and no pictures are
    // saved, so the list can only come from the script when the document is opened.
    effect.particles.front()->bitmapDirectory = "art";
    effect.preview.sceneScript = "art/hall.qm";
    const Bytes saved = PSE_store(effect);
    const std::string path =
        folder.write("fire.pse", {reinterpret_cast<const char*>(saved.data()), saved.size()});

    // Opens from a real file rather than from memory, because the relative paths need a document
    // with a place on the disk.
    const auto open = [&](const std::filesystem::path& place) {
        CFile file(place.c_str(), CFile::modeRead);
        CArchive archive(&file, CArchive::load);
        CString errors;
        effect.load(archive, true, &errors);
        EXPECT_EQ(errors, "");
        EXPECT_THAT(effect.particles[0]->bitmaps.containers, ElementsAre(ElementsAre("flame")));
        EXPECT_TRUE(platform::fileInfo(effect.preview.sceneScript)) << effect.preview.sceneScript;
    };
    open(path);
    {
        // The inner block ends the archive before the file, which writes out what is buffered and
        // closes the document before it is moved.
        CFile file(path.c_str(), CFile::modeCreate | CFile::modeWrite);
        CArchive archive(&file, CArchive::store);
        effect.store(archive);
    }
    // The document and its art move together, and nothing is left at the old place, so a path that
    // still led there would fail.
    std::filesystem::create_directory(folder / "elsewhere");
    for (const char* name : {"fire.pse", "art"})
        std::filesystem::rename(folder.path() / name, folder.path() / "elsewhere" / name);
    open(folder / "elsewhere/fire.pse");
    R_MemoryFile set(8192);
    effect.addEmission(0, *effect.particles[0],
                       *effect.emitters.emplace_back(std::make_unique<PSE_ParticleEmitter>()));
    // An export reads the pictures themselves and throws if one is absent, so reaching the end
    // shows that they are found at the new place.
    effect.writeRuntimeSet(set);
}

} // namespace
