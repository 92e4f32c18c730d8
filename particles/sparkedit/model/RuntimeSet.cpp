/*
 * Writes an effect as a set for the game: the configuration, the system, then a particle and an
 * emitter for each enabled emission, and last the kill volumes. Pictures are embedded where a
 * particle first needs them, and one table of names, shared by all particles of the set, tells
 * whether the bytes are already there. Files that can't be read end the export with an exception,
 * while pictures that can't be decoded are only reported, if the caller asked for that.
 */
#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/model/EmitterValues.h"
#include "particles/sparkedit/model/Exceptions.h"
#include "particles/sparklib/SetFormat.h"
#include "particles/sparklib/SetPicture.h"
#include "platform/services/DiskPath.h"

#include <algorithm>
#include <map>

namespace {

// Writes one set. Each picture stands in it once; where it is used again, only its name does.
class SetWriter {
public:
    SetWriter(R_MemoryFile& file, CString* pictureErrors) : m_file(file), m_pictureErrors(pictureErrors) {}

    void write(const PSE_Configuration& effect) {
        const PSE_RuntimeSettings& settings = effect.runtime;
        // Documents may hold more than a set does; the page refuses it only when it is edited.
        m_file << PS_ConfigurationRecord << std::min(settings.maximumParticles, PS_MaximumParticles)
               << settings.visibilityLoss << settings.visibilityLossStart << settings.creationLoss
               << settings.creationLossStart << settings.space << settings.whenFull;
        m_file << PS_SystemRecord;
        writeElement(effect.system);
        // Must equal the number of emissions that the loop writes, since nothing else tells a
        // reader where they end.
        m_file << effect.countEnabledEmissions();
        for (const auto& emission : effect.system.emissions) {
            if (!emission->enabled) continue;
            writeParticle(*emission->particle);
            writeEmitter(*emission->emitter);
        }
        m_file << settings.useKillBox << settings.useKillRadius << settings.killRadius
               << settings.killBoxMinimum << settings.killBoxMaximum;
    }

private:
    void writeElement(const PSE_Element& element) {
        m_file << PS_ElementRecord << element.gravityMultiplier << element.resistanceByVelocity
               << element.resistanceBySize << element.airResistance;
    }

    void writeParticle(const PSE_Particle& particle) {
        m_file << PS_ParticleRecord;
        writeElement(particle);
        m_file << particle.animation << particle.minimumFrameRate << particle.maximumFrameRate
               << particle.randomFirstFrame << particle.rotateWithCamera << particle.rotationStart
               << particle.rotationEnd << particle.flags;
        m_file << particle.size << particle.rotation << particle.alpha << particle.color << particle.stretch;

        const PSE_Particle::Bitmaps& bitmaps = particle.bitmaps;
        // Only references are counted, not pictures: their number follows from the blur stages and
        // the blend mode. Two stages with alpha give, for each reference, picture 0, alpha 0,
        // picture 1, alpha 1.
        m_file << bitmaps.blurStages << bitmaps.blendMode << bitmaps.alphaReference
               << int(bitmaps.containers.size());
        for (const std::vector<CString>& references : bitmaps.containers) {
            m_file << int(references.size());
            for (const CString& reference : references) {
                for (int blur = 0; blur < bitmaps.blurStages; ++blur) {
                    writePicture(particle, bitmaps.getName(reference, blur));
                    if (bitmaps.hasAlpha()) writePicture(particle, bitmaps.getAlphaName(reference, blur));
                }
            }
        }
    }

    void writePicture(const PSE_Particle& particle, const CString& name) {
        try {
            // Names are relative to each particle's own folder, so the same name can mean
            // different files. The full path tells them apart.
            const R_FileDirectoryChange picturesAreNamedFromHere(
                R_String(particle.bitmapDirectory.GetString()));
            const CString path = R_File::getFullPathName(name);
            const auto [storedName, isNew] = enter(name, path);
            m_file << storedName;
            if (!isNew) {
                // A size of 0 in place of the byte count says that the bytes stand earlier in the
                // set under this name.
                m_file << 0;
                return;
            }
            const unsigned size = R_File::size(path);
            // The deleter gives the buffer back through R_File::free, also when writing or
            // decoding throws.
            const std::unique_ptr<char[], void (*)(char*)> bytes(R_File::load(path, size), R_File::free);
            m_file << int(size);
            m_file.write(bytes.get(), size);
            if (m_pictureErrors) tryOut(path, bytes.get(), size);
        } catch (const R_FileException*) {
            CString text;
            text.Format("Unable to load data \"%s\"\nreferred to by particle \"%s\".\n\n"
                        "Import .PML bitmap container again.",
                        platform::shownName(name).c_str(), particle.name.GetString());
            R_throw<PSE_ParticleExportException>(text.GetString());
        }
    }

    // Decodes the picture only to see whether that works. A failure adds a line to the errors, and
    // the bytes already written stay in the set.
    void tryOut(const CString& path, const char* bytes, unsigned size) {
        try {
            PS_decodePicture(path.GetString(), bytes, size);
        } catch (const G_ImageException* error) {
            *m_pictureErrors += CString(error->getErrorMessage()) + "\n";
        }
    }

    // The name of a picture in the set, and whether it is new there. When one from another folder has it
    // already, it gets a name of its own, with the ending from which readers tell the format.
    std::pair<CString, bool> enter(const CString& name, const CString& path) {
        CString storedName = name;
        // If "fire.TGA" is taken by another folder's file, "fire~2.TGA" is tried, then
        // "fire~3.TGA". A file that comes again takes the same steps and ends at the name it got
        // before, because try_emplace leaves existing entries alone.
        for (int number = 2;; ++number) {
            const auto [known, isNew] = m_pictures.try_emplace(storedName, path);
            if (isNew || known->second == path) return {storedName, isNew};
            const int ending = name.ReverseFind('.');
            storedName.Format("%s~%d%s", name.Left(ending).GetString(), number, name.Mid(ending).GetString());
        }
    }

    void writeEmitter(const PSE_ParticleEmitter& emitter) {
        // Both record starts come before any field: that of the particle emitter, then that of the
        // emitter inside it.
        m_file << PS_ParticleEmitterRecord << PS_EmitterRecord;
        m_file << emitter.rate << emitter.velocity << emitter.lifetime << emitter.direction;
        // With the current version every guarded field is written, in the order that documents
        // share.
        PSE_exchangeEmitterValues(emitter.values, PS_EmitterRecord.version,
                                  [&](const auto&... values) { (m_file << ... << values); });
        m_file << emitter.sizeScale << emitter.rotationScale << emitter.useLight << emitter.lightColor
               << emitter.lightFalloff << emitter.lightBrightness << emitter.lightOffset;
    }

    R_MemoryFile& m_file;
    CString* const m_pictureErrors;        // null when nobody asks
    std::map<CString, CString> m_pictures; // their names in the set, and their files
};

} // namespace

void PSE_Configuration::writeRuntimeSet(R_MemoryFile& file, CString* pictureErrors) const {
    // A new writer for each call starts with an empty table, so each set holds all the pictures it
    // names.
    SetWriter(file, pictureErrors).write(*this);
}
