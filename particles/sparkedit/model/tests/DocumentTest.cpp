/*
 * Tests the stored form of effects: the order of the fields, the reading of older versions, and
 * the refusal of damaged data. Record builds the expected bytes field by field, and these are
 * either compared with what an object stores or loaded into one. Other tests store an object, load
 * the bytes and store it again. The same bytes serve to compare objects after pasting, cloning and
 * resetting, so no field has to be compared by hand.
 */
#include "bedrock/MemoryFile.h"
#include "particles/sparkedit/model/tests/Effects.h"
#include "testkit/Messages.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// A record written by hand, so that the order of its fields is told twice.
class Record {
public:
    // Writes the values from left to right. The type of each decides its size: 0 takes four bytes
    // and '\0' one, so a literal of the wrong type shifts all that follows.
    template <class... Values> Record& add(const Values&... values) {
        (m_archive << ... << values);
        return *this;
    }
    // Adds the part that particles and systems have in common, in the given version. The second
    // resistance mode exists only from version 2 on.
    Record& addElement(int version) {
        add(32, version, 16, 1, CString("Smoke"), 0, 7u, 2.0f, 1);
        if (version >= 2) add(2);
        return add(0.1f);
    }
    Bytes bytes() {
        // The archive buffers what it is given, so the memory file would lack the last fields
        // without this.
        m_archive.Flush();
        return {m_file.GetBuffer(), m_file.GetBuffer() + m_file.GetLength()};
    }

private:
    CMemFile m_file;
    // Declared after the file it writes to, so it is constructed later and destroyed first.
    CArchive m_archive{&m_file, CArchive::store};
};

// Loads one object and insists that it consumes the whole record. A field that the loading code
// forgets would otherwise go unnoticed if it came last.
void load(PSE_Base& object, const Bytes& bytes) {
    CMemFile file(bytes.data(), unsigned(bytes.size()));
    CArchive archive(&file, CArchive::load);
    object.load(archive);
    EXPECT_EQ(archive.GetBytesLeft(), 0u);
}

std::vector<float> valuesOf(const T_GraphEdit& graph, int layer = 0) {
    std::vector<float> values;
    for (const T_GraphEditNode& node : graph.nodes) values.push_back(node.values[layer]);
    return values;
}

const CString none;
const M_Vector3 zero(0, 0, 0), one(1, 1, 1), up(0, 1, 0);

TEST(Document, HoldsANewEffect) {
    PSE_Configuration effect;
    Record expected;
    expected.add(96, 8, 100u, 2.5f, 10u, 2.5f, 10u, 0, 0, 0, 9.81f, none, none, none, none);
    expected.add(0, 0, 0, 5.0f, 85, 0.1f, 100.0f, 1.0f, zero, zero, zero, zero, zero, 0u, 1u);
    expected.add(0, 0); // neither particles nor emitters
    // A system on its own is called "Unnamed System"; in a new configuration, both the system and
    // the group carry this name.
    const CString root = "Particle System Root";
    expected.add(49, 1, 32, 3, 16, 1, root, 0, 0u, 1.0f, 0, 1, 0.1f, 0, 80, 1, root, 0u, 0u, 0u);
    // The character literals are single bytes here, between fields of other sizes.
    expected.add('\0', '\0', '\0', '\xFF', false, false, 0.0f, zero, zero, '\x30', '\x30', '\x30', '\xFF');
    EXPECT_EQ(PSE_store(effect), expected.bytes());
}

TEST(Document, NamesTheObjectsOfItsEmissions) {
    PSE_Configuration effect;
    for (int i = 0; i < 2; ++i) {
        effect.particles.push_back(std::make_unique<PSE_Particle>());
        effect.emitters.push_back(std::make_unique<PSE_ParticleEmitter>());
    }
    // Both emissions share the second particle, and the first particle stays unused, so an index
    // that was mixed up or left at 0 would show.
    effect.addEmission(0, *effect.particles[1], *effect.emitters[0]).enabled = false;
    effect.addEmission(1, *effect.particles[1], *effect.emitters[1]);
    // Uses count whether or not the emission is enabled: 2 uses, but only 1 enabled emission.
    EXPECT_EQ(effect.countUses(*effect.particles[1]), 2);
    EXPECT_EQ(effect.countUses(*effect.particles[0]), 0);
    EXPECT_EQ(effect.countEnabledEmissions(), 1);

    const Bytes bytes = PSE_store(effect);
    Record emissions;
    emissions.add(2);
    for (int i = 0; i < 2; ++i)
        emissions.add(81, 2, 80, 1, CString("Unnamed Emission"), 0u, 0u, 0u, 0, 1, 1, i, i);
    // The search yields an empty range at the end if the emissions are not found. Only this
    // stretch is compared, so the rest of the effect need not be spelled out.
    EXPECT_NE(std::ranges::search(bytes, emissions.bytes()).begin(), bytes.end());

    PSE_Configuration opened;
    loadEffect(opened, bytes);
    // The pointers have to lead to the objects of the opened effect, not to those of the one that
    // was saved.
    EXPECT_EQ(opened.system.emissions[1]->particle, opened.particles[1].get());
    EXPECT_EQ(opened.system.emissions[1]->emitter, opened.emitters[1].get());
    EXPECT_EQ(opened.particles[1]->useCount, 2);
}

TEST(Document, SavedOpenedAndSavedAgainIsTheSame) {
    for (unsigned seed = 0; seed < 50; ++seed) {
        PSE_Configuration effect, opened;
        fillAtRandom(effect, seed);
        const Bytes saved = PSE_store(effect);
        loadEffect(opened, saved);
        EXPECT_EQ(PSE_store(opened), saved) << seed;
    }
}

TEST(Document, OpensParticlesOfAllVersions) {
    // Lends its default curves to the records, so that their nodes need not be written by hand.
    const PSE_Particle curves;
    for (int version = 1; version <= 8; ++version) {
        SCOPED_TRACE(version);
        Record record;
        record.add(48, version).addElement(3).add(1, 12.0f);
        // Older particles have a single frame rate, which has to become both limits: 12 and 12
        // instead of 12 and 25.
        if (version >= 5) record.add(25.0f);
        record.add(1, 0);
        if (version >= 2) record.add(10.0f, 20.0f);
        if (version >= 4) record.add(5u);
        record.add(curves.size, curves.rotation);
        if (version >= 4) record.add(curves.alpha, curves.color);
        if (version >= 6) record.add(curves.stretch);
        record.add(CString("block"));
        if (version >= 3) record.add(CString("file"));
        record.add(CString("folder"), 2, 0);
        if (version >= 7) record.add(100);
        record.add(CString(".JPG"));
        if (version >= 3) record.add(CString("pre"));
        record.add(CString("post"), CString(".TGA"), 1, 2, CString("a"), CString("b"));

        PSE_Particle particle;
        load(particle, record.bytes());
        EXPECT_EQ(particle.minimumFrameRate, 12);
        EXPECT_EQ(particle.maximumFrameRate, version >= 5 ? 25 : 12);
        EXPECT_EQ(particle.randomFirstFrame, 1);
        EXPECT_EQ(particle.rotationEnd, version >= 2 ? 20 : 0);
        EXPECT_EQ(particle.flags, version >= 4 ? 5u : 0u);
        EXPECT_EQ(particle.containerFile, version >= 3 ? "file" : "");
        EXPECT_EQ(particle.bitmaps.alphaReference, version >= 7 ? 100 : 0);
        EXPECT_EQ(particle.bitmaps.getAlphaName("a", 1), version >= 3 ? "preapost_b1.TGA" : "apost_b1.TGA");
        EXPECT_THAT(particle.bitmaps.containers, ElementsAre(ElementsAre("a", "b")));
        // Full brightness used to be half of what it is now; blend mode 0 has transparency.
        const float level = version < 8 ? 63.5f : 127;
        // The records carry the default curves with 127, and loading halves them before version 8:
        // 127 / 2 = 63.5. Below version 4 the record has no such curves, and the defaults have to
        // come out halved all the same.
        EXPECT_THAT(valuesOf(particle.color, 2), ElementsAre(level, level));
        EXPECT_THAT(valuesOf(particle.alpha), ElementsAre(level, level));
        // Storing writes the newest version, so only that record can come back byte for byte.
        if (version == 8) {
            EXPECT_EQ(PSE_store(particle), record.bytes());
        }
    }
}

TEST(Document, OpensElementsOfAllVersions) {
    // The same 0.1 is stored each time, but version 2 counted differently, and loading multiplies
    // it by 50, which gives 5. Version 1 has no mode for the size, which becomes linear.
    const float resistances[] = {0.1f, 0.1f * 50, 0.1f};
    for (int version = 1; version <= 3; ++version) {
        PSE_System system;
        load(system, Record().addElement(version).bytes());
        EXPECT_EQ(system.resistanceByVelocity, PS_Resistance::Linear);
        EXPECT_EQ(system.resistanceBySize, version >= 2 ? PS_Resistance::Squared : PS_Resistance::Linear);
        EXPECT_FLOAT_EQ(system.airResistance, resistances[version - 1]);
    }
}

// Writes an emitter of the given version. The cycle length is a parameter because the rate of the
// oldest version is converted with it. Version 5 adds the direction curve but still holds the
// single vector.
Bytes emitterRecord(int version, float cycleLength) {
    const PSE_Emitter curves;
    Record record;
    record.add(33, version, 16, 1, CString("Tap"), 0, 0u, curves.rate, curves.velocity, curves.lifetime);
    if (version >= 5) record.add(curves.direction);
    record.add(M_Vector3(3, -12, 0), one, zero, 0.5f, cycleLength, 1.0f, 4.0f, 1);
    if (version >= 4) record.add(1);
    record.add(0, up, 1.0f, 1.0f, 0.0f, 2.0f, 3.0f);
    if (version >= 3) record.add(M_Vector3(4, 4, 4), up);
    return record.bytes();
}

TEST(Document, OpensEmittersOfAllVersions) {
    for (int version = 1; version <= 5; ++version) {
        SCOPED_TRACE(version);
        PSE_Emitter emitter;
        load(emitter, emitterRecord(version, 4));
        EXPECT_EQ(emitter.values.emissionType, PSE_Emitter::BURST);
        EXPECT_EQ(emitter.values.looping, version >= 4);
        EXPECT_EQ(emitter.values.shape, PS_EmitterShape::Box);
        EXPECT_EQ(emitter.values.falloff, 3);
        EXPECT_EQ(emitter.values.squareMaximum, version >= 3 ? M_Vector3(4, 4, 4) : one);
        // The newest version needs no conversion, so it is checked by storing it again, and the
        // checks below are for the older ones.
        if (version == 5) {
            EXPECT_EQ(PSE_store(emitter), emitterRecord(version, 4));
            continue;
        }
        // One direction became a curve.
        EXPECT_THAT(emitter.direction.valueRange, ElementsAre(-15, 15));
        // The vector (3, -12, 0) becomes one constant curve for each axis, with the same value at
        // both ends. The range of -15 to 15 has room for both values.
        EXPECT_THAT(valuesOf(emitter.direction, 0), ElementsAre(3, 3));
        EXPECT_THAT(valuesOf(emitter.direction, 1), ElementsAre(-12, -12));
        // The number in a cycle became a number in a second.
        EXPECT_THAT(valuesOf(emitter.rate, 1), version == 1 ? ElementsAre(10, 10) : ElementsAre(40, 40));
    }

    testkit::Messages messages;
    PSE_Emitter emitter;
    // Here the graph cannot be converted. The emitter is loaded nevertheless, the user gets a
    // message that names it, and the curve keeps its 40.
    load(emitter, emitterRecord(1, 1));
    EXPECT_THAT(messages.texts, ElementsAre("Unable to convert emission number graph of\n"
                                            "emitter \"Tap\" to emission rate."));
    EXPECT_THAT(valuesOf(emitter.rate, 1), ElementsAre(40, 40));
}

// Whatever is wrong ends in an error and an effect as it was, or in one that can be saved and exported.
TEST(Document, SurvivesDamage) {
    // One effect is saved and then damaged; the other is the victim into which the refused bytes
    // are loaded.
    PSE_Configuration effect, before;
    effect.particles.push_back(std::make_unique<PSE_Particle>());
    effect.particles.front()->bitmaps.containers = {{"a", "b"}};
    effect.emitters.push_back(std::make_unique<PSE_ParticleEmitter>());
    effect.addEmission(0, *effect.particles.front(), *effect.emitters.front());
    fillAtRandom(before, 5);
    const Bytes whole = PSE_store(effect), kept = PSE_store(before);

    int refused = 0;
    // Tries one set of bytes. If they load, what was read must survive being saved and opened
    // again, and must export without an error. The comparison starts from the first saving, as the
    // damaged bytes themselves need not come back. If they are refused, the same bytes must be
    // refused by the other effect too. An exception of another type leaves the lambda and fails
    // the test.
    const auto open = [&](const Bytes& bytes) {
        try {
            PSE_Configuration opened;
            loadEffect(opened, bytes);
            const Bytes saved = PSE_store(opened);
            loadEffect(opened, saved);
            EXPECT_EQ(PSE_store(opened), saved);
            // The pictures "a" and "b" do not exist, and the export would stop at them instead of
            // reaching the damaged values.
            for (const auto& particle : opened.particles) particle->bitmaps.containers.clear();
            R_MemoryFile file(8192);
            opened.writeRuntimeSet(file);
        } catch (const CArchiveException*) {
            ++refused;
            EXPECT_THROW(loadEffect(before, bytes), CArchiveException*);
        }
    };
    // Cuts the document at each length from 0 to one byte short of the whole. All of these have to
    // be refused, so the count equals the size; it is checked before the next loop adds its own
    // refusals.
    for (std::size_t length = 0; length < whole.size(); ++length)
        open({whole.begin(), whole.begin() + std::ptrdiff_t(length)});
    EXPECT_EQ(refused, int(whole.size()));
    for (std::size_t at = 0; at < whole.size(); ++at) {
        for (const unsigned char wrong : {0x01, 0xFF}) {
            // Damages one byte at a time, once in its lowest bit and once in all eight: 8 becomes
            // 9 and then 247.
            Bytes damaged = whole;
            damaged[at] ^= wrong;
            open(damaged);
        }
    }
    // After all the refused loads, the effect still has to be what it was, so a load may not
    // change it before it is sure to succeed.
    EXPECT_EQ(PSE_store(before), kept);
}

TEST(Document, RefusesWhatCannotBePlayed) {
    const std::pair<const char*, std::function<void(PSE_Particle&)>> faults[] = {
        {"blend mode", [](PSE_Particle& particle) { particle.bitmaps.blendMode = PS_BlendMode(4); }},
        {"blur stages", [](PSE_Particle& particle) { particle.bitmaps.blurStages = 0; }},
        {"an animation without pictures", [](PSE_Particle& particle) { particle.bitmaps.containers = {{}}; }},
    };
    for (const auto& [name, spoil] : faults) {
        // A new effect for each fault, so that an earlier fault cannot cause the refusal.
        PSE_Configuration effect;
        spoil(*effect.particles.emplace_back(std::make_unique<PSE_Particle>()));
        EXPECT_THROW(loadEffect(effect, PSE_store(effect)), CArchiveException*) << name;
    }
}

TEST(Clipboard, CarriesAnObjectButNotItsUses) {
    PSE_Configuration effect;
    fillAtRandom(effect, 1);
    PSE_Particle& particle = *effect.particles.front();
    particle.useCount = 3;
    const platform::GlobalMemory memory = particle.copyToGlobalMemory();
    PSE_Particle pasted;
    pasted.pasteFromGlobalMemory(memory);
    EXPECT_EQ(pasted.useCount, 0);
    // The number of uses is among the stored bytes, so it has to agree before the rest can be
    // compared.
    pasted.useCount = 3;
    EXPECT_EQ(PSE_store(pasted), PSE_store(particle));

    PSE_ParticleEmitter other;
    const Bytes before = PSE_store(other);
    // The memory holds a particle. An emitter must refuse it and stay as it was.
    EXPECT_THROW(other.pasteFromGlobalMemory(memory), CArchiveException*);
    EXPECT_EQ(PSE_store(other), before);
    // Pasting leaves the memory to its owner, which is why it could be read twice and is released
    // only here.
    platform::freeGlobal(memory);
}

TEST(Objects, AreClonedAndSetBackWhole) {
    PSE_Configuration effect;
    fillAtRandom(effect, 2);
    const auto check = [](PSE_Base& object, PSE_Base& fresh) {
        // The count is part of the bytes, and a fresh object has none, so it must not differ in
        // the comparisons below.
        object.useCount = 0;
        const std::unique_ptr<PSE_Base> copy = object.clone();
        EXPECT_EQ(PSE_store(*copy), PSE_store(object));
        // Resetting has to write the defaults into the curves that exist. Replacing them would
        // leave this pointer dangling.
        const T_GraphEdit* const curve = object.getGraphs().front();
        object.setDefaults();
        EXPECT_EQ(PSE_store(object), PSE_store(fresh));
        EXPECT_EQ(object.getGraphs().front(), curve); // windows point to it
    };
    PSE_Particle particle;
    PSE_ParticleEmitter emitter;
    check(*effect.particles.front(), particle);
    check(*effect.emitters.front(), emitter);
}

} // namespace
