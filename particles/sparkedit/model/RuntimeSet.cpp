#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/model/EmitterValues.h"
#include "particles/sparkedit/model/Exceptions.h"
#include "particles/sparklib/SetFormat.h"

#include <map>

namespace {

// Writes one set. Each picture stands in it once; where it is used again, only its name does.
class SetWriter {
public:
    explicit SetWriter(R_MemoryFile& file) : m_file(file) {}

    void write(const PSE_Configuration& effect) {
        const PSE_RuntimeSettings& settings = effect.runtime;
        m_file << PS_ConfigurationRecord << settings.maximumParticles << settings.visibilityLoss
               << settings.visibilityLossStart << settings.creationLoss << settings.creationLossStart
               << settings.space << settings.whenFull;
        m_file << PS_SystemRecord;
        writeElement(effect.system);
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
            const R_FileDirectoryChange picturesAreNamedFromHere(
                R_String(particle.bitmapDirectory.GetString()));
            const CString path = R_File::getFullPathName(name);
            // A picture of the same name in another folder needs a name of its own. Readers tell the format
            // from the ending.
            CString storedName = name;
            auto [known, isNew] = m_pictures.try_emplace(storedName, path);
            for (int number = 2; !isNew && known->second != path; ++number) {
                const int ending = name.ReverseFind('.');
                storedName.Format("%s~%d%s", name.Left(ending).GetString(), number,
                                  name.Mid(ending).GetString());
                std::tie(known, isNew) = m_pictures.try_emplace(storedName, path);
            }
            m_file << storedName;
            const unsigned size = isNew ? R_File::size(path) : 0;
            m_file << int(size);
            if (!isNew) return;
            const std::unique_ptr<char[], void (*)(char*)> bytes(R_File::load(path, size), R_File::free);
            m_file.write(bytes.get(), size);
        } catch (const R_FileException*) {
            CString text;
            text.Format("Unable to load data \"%s\"\nreferred to by particle \"%s\".\n\n"
                        "Import .PML bitmap container again.",
                        name.GetString(), particle.name.GetString());
            R_throw<PSE_ParticleExportException>(text.GetString());
        }
    }

    void writeEmitter(const PSE_ParticleEmitter& emitter) {
        m_file << PS_ParticleEmitterRecord << PS_EmitterRecord;
        m_file << emitter.rate << emitter.velocity << emitter.lifetime << emitter.direction;
        PSE_exchangeEmitterValues(emitter.values, PS_EmitterRecord.version,
                                  [&](const auto&... values) { (m_file << ... << values); });
        m_file << emitter.sizeScale << emitter.rotationScale << emitter.useLight << emitter.lightColor
               << emitter.lightFalloff << emitter.lightBrightness << emitter.lightOffset;
    }

    R_MemoryFile& m_file;
    std::map<CString, CString> m_pictures; // their names in the set, and their files
};

} // namespace

void PSE_Configuration::writeRuntimeSet(R_MemoryFile& file) const { SetWriter(file).write(*this); }
