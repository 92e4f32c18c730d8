/*
 * Imports the picture names of a particle from a container script and builds file names from them.
 * importBitmaps and importBitmapsAgain both go through readScript and readBlock, which read the
 * settings first, because the checks of the containers need the extension, blur stages and blend
 * mode from them. The work is done on a copy of Bitmaps that replaces the particle's own only when
 * everything has passed; a refusal throws before that. File checks run with the script's folder as
 * the current one.
 */
#include "bedrock/File.h"
#include "bedrock/Script.h"
#include "particles/sparkedit/model/Exceptions.h"
#include "particles/sparkedit/model/Particle.h"
#include "particles/sparklib/SetFormat.h"
#include "platform/services/DiskPath.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstring>
#include <iterator>

namespace {

// The order must be that of PS_BlendMode: a position found here is cast to it, and the mode serves
// as an index for the default.
constexpr const char* blendModes[] = {"alpha", "additive", "multiplicative", "alphatest"};
constexpr const char* pictureFormats[] = {".TGA", ".JPG", ".PCX"};

// The arguments go on to a printf-like Format, so callers pass plain C strings and integers, not
// string objects.
template <class... Arguments> [[noreturn]] void refuse(const char* format, Arguments... arguments) {
    CString text;
    text.Format(format, arguments...);
    R_throw<PSE_ImportBitmapException>(text.GetString());
}

// Ignores case, so ".tga" matches ".TGA". Gives the position in the table, or -1 when nothing
// matches.
template <std::size_t Count> int findText(const char* const (&texts)[Count], const CString& wanted) {
    const auto found = std::ranges::find_if(texts, [&](auto text) { return !wanted.CompareNoCase(text); });
    return found == std::end(texts) ? -1 : int(found - texts);
}

bool isPictureFormat(const CString& extension) { return findText(pictureFormats, extension) >= 0; }

// "\art" and "C:\art" count as absolute, "art\fire" does not.
bool isAbsolute(const CString& path) { return path.FindOneOf("/\\") == 0 || path.Find(':') == 1; }

// The whole text as a number within the range.
bool readNumber(const char* text, int lowest, int highest, int& number) {
    // Parsing must reach the end of the text: "3x" stops at the x and fails, and so does an empty
    // text. "12" parses, but is refused for blur stages, which end at 8. The number may have been
    // written even then, so callers must not use it after a false.
    const char* const end = text + std::strlen(text);
    const auto [readTo, error] = std::from_chars(text, end, number);
    return error == std::errc() && readTo == end && number >= lowest && number <= highest;
}

// Blur stages are numbered from 0: "fire" with blur 2 becomes "fire_b2".
CString addBlur(const CString& name, int blur) {
    CString blurred;
    blurred.Format("%s_b%d", name.GetString(), blur);
    return blurred;
}

// All values are read as text first, numbers too, so that malformed ones are refused here with a
// message that names the parameter and the place. A missing blend mode keeps the one the particle
// had; the other settings fall back to fixed defaults, not to earlier values.
void readSettings(const R_Script& script, PSE_Particle::Bitmaps& bitmaps) {
    constexpr unsigned capacity = 256;
    char blendMode[capacity], extension[capacity], alphaPrefix[capacity], alphaSuffix[capacity],
        alphaExtension[capacity], blurStages[capacity], alphaReference[capacity];
    const R_Script::Variables variables[] = {
        {"blendingmode", blendMode, blendModes[int(bitmaps.blendMode)], &R_Script::t_string},
        {"extension", extension, ".tga", &R_Script::t_string},
        {"alphaprefix", alphaPrefix, "", &R_Script::t_string},
        {"alphasuffix", alphaSuffix, "", &R_Script::t_string},
        {"alphaextension", alphaExtension, ".pcx", &R_Script::t_string},
        {"blurstages", blurStages, "1", &R_Script::t_string},
        {"alphareference", alphaReference, "0", &R_Script::t_string},
        {}};
    script.parse(variables, true);

    const char* const place = script.staticNesting();
    // An unknown name gives -1, which lies below Alpha and is caught by the next test.
    bitmaps.blendMode = PS_BlendMode(findText(blendModes, blendMode));
    if (bitmaps.blendMode < PS_BlendMode::Alpha)
        refuse("Parameter \"BlendingMode\" can only take values\n"
               "\"alpha\", \"additive\", \"multiplicative\" and \"alphatest\" \n%s!",
               place);
    if (!isPictureFormat(extension))
        refuse("Parameter \"Extension\" can only take values\n"
               "\".TGA\", \".JPG\" and \".PCX\"\n%s!",
               place);
    if (!isPictureFormat(alphaExtension))
        refuse("Parameter \"AlphaExtension\" can only take values\n"
               "\".TGA\", \".JPG\" and \".PCX\"\n%s!",
               place);
    if (!readNumber(blurStages, 1, PS_MaximumBlurStages, bitmaps.blurStages))
        refuse("Parameter \"Blur\" can only take integer values\n"
               "in the range of 1 to 8 (where 1 is no blur)\n%s!",
               place);
    if (!readNumber(alphaReference, 0, 255, bitmaps.alphaReference))
        refuse("Parameter \"AlphaReference\" can only take integer values\nin the range of 0 to 255\n%s!",
               place);
    // Kept in the spelling of the script, since the format check ignores case.
    bitmaps.extension = extension;
    bitmaps.alphaPrefix = alphaPrefix;
    bitmaps.alphaSuffix = alphaSuffix;
    bitmaps.alphaExtension = alphaExtension;
}

// The pictures lie in the current folder or below.
void checkReference(const CString& reference, int number, const char* place,
                    const PSE_Particle::Bitmaps& bitmaps) {
    const char* const text = reference;
    // Only the last part of the path is tested for a dot, so folders may have dots in their names.
    const CString file = platform::fileNameOf(reference);
    if (file.IsEmpty())
        refuse("[Container] block number %d contains invalid format string [0] \"%s\"\n%s!", number, text,
               place);
    if (file.Find('.') >= 0)
        refuse("[Container] block number %d contains invalid format string [0] \"%s\"\n%s!\n"
               "The file extension must be left away!",
               number, text, place);

    // A first test with both usual spellings, so that a mistyped reference gets a message that
    // names the two. It doesn't settle the matter: with one blur stage and only "fire_b0.TGA" on
    // disk it passes, and the loop below then refuses for want of "fire.TGA".
    const CString blurred = addBlur(reference, 0) + bitmaps.extension, plain = reference + bitmaps.extension;
    if (!R_File::exists(blurred) && !R_File::exists(plain))
        refuse("[Container] block number %d contains format string [0] \"%s\",\n%s,\n"
               "but neither \"%s\" nor \"%s\" were found!",
               number, text, place, platform::shownName(blurred).c_str(), platform::shownName(plain).c_str());
    // All that an export will look for.
    const auto require = [&](const CString& file) {
        if (!R_File::exists(file))
            refuse("File \"%s\" referred to from block %d\n%s\ncould not be found",
                   platform::shownName(file).c_str(), number, place);
    };
    // Uses the same naming methods as the export. Three blur stages with alpha pictures make six
    // files that must exist for each reference.
    for (int blur = 0; blur < bitmaps.blurStages; ++blur) {
        require(bitmaps.getName(reference, blur));
        if (bitmaps.hasAlpha()) require(bitmaps.getAlphaName(reference, blur));
    }
}

std::vector<CString> readContainer(const R_Script& script, int number, const PSE_Particle::Bitmaps& bitmaps) {
    const char* const place = script.staticNesting();
    // PSE_Particle::load refuses a container without references, so none may get into a particle
    // here.
    if (!script.countLvalues()) refuse("Empty image list in [Container] block number %d\n%s!", number, place);
    std::vector<CString> references;
    // Each reference is a bare entry of the block; anything with a value assigned to it is
    // refused.
    for (unsigned i = 0; i < script.countLvalues(); ++i) {
        if (script.getAssignment(i))
            refuse("[Container] block number %d can't contain assignments\n%s!", number, place);
        references.emplace_back(script.getLvalue(i));
        checkReference(references.back(), number, place, bitmaps);
    }
    return references;
}

// Takes the earlier bitmaps by value: readSettings needs their blend mode as a default, and
// changes to the copy are lost when something throws.
PSE_Particle::Bitmaps readBlock(R_Script& script, PSE_Particle::Bitmaps bitmaps) {
    static constexpr R_Script::Blocks blocks[] = {{"settings", 1, 1}, {"container", 0, UINT_MAX}, {}};
    script.blockCheck(blocks, false);
    {
        // The inner scope leaves the settings block before the containers, which stand beside it,
        // are looked up.
        const R_ScriptLock settings(script, "settings", 0);
        readSettings(script, bitmaps);
    }
    // The copy still holds the containers of the last import, which the new ones replace rather
    // than extend.
    bitmaps.containers.clear();
    for (unsigned i = 0; i < script.count("container"); ++i) {
        const R_ScriptLock container(script, "container", i);
        bitmaps.containers.push_back(readContainer(script, int(i) + 1, bitmaps));
    }
    return bitmaps;
}

PSE_Particle::Bitmaps readScript(const char* scriptFile, const CString& block,
                                 const PSE_Particle::Bitmaps& before) {
    // The script is opened before the folder changes, since scriptFile may be relative to the old
    // one. The change must last until readBlock returns, because the references are checked as
    // relative paths.
    R_Script script(scriptFile);
    R_String folder;
    R_File::getPath(scriptFile, folder);
    const R_FileDirectoryChange picturesAreNamedFromHere(folder);
    if (block.IsEmpty()) return readBlock(script, before);
    const R_ScriptLock named(script, block, 0);
    return readBlock(script, before);
}

CString summarize(const PSE_Particle::Bitmaps& bitmaps) {
    CString text = "Bitmap filenames imported:\n(#References * #Blurs * Alpha)\n\n";
    int number = 0;
    for (const std::vector<CString>& references : bitmaps.containers) {
        // Five references with three blur stages and alpha pictures give 5 * 3 * 2 = 30 bitmaps.
        // Pictures named more than once are counted each time.
        const int count = int(references.size()), images = bitmaps.hasAlpha() ? 2 : 1;
        text.AppendFormat("Container %d: %d * %d * %d = %d bitmaps\n", ++number, count, bitmaps.blurStages,
                          images, count * bitmaps.blurStages * images);
    }
    return text;
}

} // namespace

bool PSE_Particle::Bitmaps::hasAlpha() const { return PS_hasAlphaPictures(blendMode); }

CString PSE_Particle::Bitmaps::getName(const CString& reference, int blur) const {
    // The blur number appears only when there are several stages: "fire" gives "fire.TGA" with one
    // stage, but "fire_b0.TGA" and "fire_b1.TGA" with two.
    return (blurStages == 1 ? reference : addBlur(reference, blur)) + extension;
}

CString PSE_Particle::Bitmaps::getAlphaName(const CString& reference, int blur) const {
    // Prefix and suffix go around the file name, not the path. With prefix "a_", suffix "_m" and
    // two stages, "smoke\puff" at blur 1 becomes "smoke\a_puff_m_b1.PCX".
    CString folder = platform::folderOf(reference);
    if (!folder.IsEmpty()) folder += "\\";
    const CString name = folder + alphaPrefix + platform::fileNameOf(reference).c_str() + alphaSuffix;
    return (blurStages == 1 ? name : addBlur(name, blur)) + alphaExtension;
}

std::vector<CString> PSE_Particle::getContainerBlocks(const R_Script& script) {
    // Settings at the outermost level mark a script that is one block itself; otherwise each
    // outermost block is offered by name.
    if (script.count("settings")) return {""};
    std::vector<CString> names;
    for (unsigned i = 0; i < script.count(); ++i) names.emplace_back(script.getBlockName(i));
    return names;
}

void PSE_Particle::importBitmaps(const char* scriptFile, const char* block, CString* summary) {
    // Must come first: when it throws, the folder, file and block below still belong to the
    // bitmaps that the particle keeps.
    bitmaps = readScript(scriptFile, block, bitmaps);
    const CString path = R_File::getFullPathName(scriptFile);
    bitmapDirectory = platform::folderOf(path);
    containerFile = platform::fileNameOf(path);
    // Shown where the user picks a block, and cut at " [" when the block is looked up again.
    containerBlock = *block ? CString(block) : " [" + containerFile + "]";
    if (summary) *summary = summarize(bitmaps);
}

void PSE_Particle::importBitmapsAgain(CString& errors) {
    if (containerBlock.IsEmpty()) return;
    // " [fire.pml]" is cut to an empty name, which makes readScript take the whole script as the
    // block. A name without " [" is used as it stands.
    const int end = containerBlock.Find(" [");
    try {
        // Pictures that lie beside their document go with it to other places.
        if (!isAbsolute(bitmapDirectory)) bitmapDirectory = R_File::getFullPathName(bitmapDirectory);
        const R_FileDirectoryChange scriptIsNamedFromHere(R_String(bitmapDirectory.GetString()));
        bitmaps = readScript(containerFile, end < 0 ? containerBlock : containerBlock.Left(end), bitmaps);
    } catch (const R_Exception* error) {
        CString reason = error->getErrorMessage();
        // Messages have several lines; joined, each particle takes one line in the errors.
        reason.Replace('\n', ' ');
        errors += name + ": " + reason + "\r\n";
    }
}
