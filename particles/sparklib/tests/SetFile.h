/*
 * Builds the bytes of a particle set in memory, so that tests can load one without a file on disk.
 * A test changes the public fields and calls write(), which hands over a file ready for reading;
 * writeTo() appends the same bytes to a file of the caller's. The private methods write the nested
 * records in the order in which the loader takes them, leaving out fields that the chosen version
 * does not have yet. Values are written unchecked, so a set can be made invalid on purpose.
 */
#pragma once

#include "outside/mathgfx/Image.h"
#include "particles/sparklib/System.h"

#include <functional>

// A particle set, written as the editor does it: one emission of white particles that stay where they are,
// with a picture of 8 x 8 pixels.
struct SetFile {
    struct Picture {
        std::string name;
        G_Image image;
    };

    // The samples are divided evenly among the layers: {0, 2, 0} with 3 layers is one sample for
    // each of three layers, while the same list with 1 layer is a curve of three samples.
    static T_Graph curve(std::vector<float> samples, int layers = 1) {
        return {layers, int(samples.size()) / layers, samples.data()};
    }
    static G_Image paint(int width, int height, G_Color color) {
        G_Image image(width, height);
        std::fill_n(image.getPixels(), width * height, color);
        return image;
    }

    SetFile() {
        particle.blendMode = PS_BlendMode::Additive;
        particle.sizeGraph = curve({1});
        particle.rotationGraph = curve({0});
        particle.alphaGraph = curve({255});
        particle.colorGraph = curve({255, 255, 255}, 3);
        particle.stretchGraph = curve({1});
        emitter.emissionRateGraph = curve({10});
        emitter.speedGraph = curve({0});
        emitter.lifetimeGraph = curve({1000});
        emitter.directionGraph = curve({0, 0, 0}, 3);
        emitter.duration = 10;
        emitter.sizeScaleGraph = emitter.rotationScaleGraph = curve({1});
        emitter.lightColorGraph = curve({255, 0, 0}, 3);
        emitter.lightRangeGraph = curve({4});
    }

    R_MemoryFile write() const {
        R_MemoryFile file(4096);
        // This name turns up in the loader's error messages and in the names of textures, and
        // tests compare both.
        file.setFilename("test.rps");
        writeTo(file);
        // Has to follow the last write, as it turns the file from writing to reading.
        file.toRead();
        return file;
    }

    void writeTo(R_MemoryFile& file) const {
        // The tag and the version are written separately, so that a test can set a version other
        // than the current one.
        file << PS_ConfigurationRecord.tag << configurationVersion << maxParticles;
        file << 0.f << 0u << 0.f << 0u << localSpace << renderMode << PS_SystemRecord;
        writeElement(file);
        file << emissions;
        // The count above is written as it is, but the loop runs for positive values alone: -1
        // gives a bad count with no emissions behind it.
        for (int i = 0; i < emissions; ++i) {
            writeParticle(file);
            writeEmitter(file);
        }
        if (configurationVersion >= 7) file << killBox << killRadius << 3.f << -killSize << killSize;
    }

    // Version 8 is the newest that the loader accepts; lower numbers shorten the records below.
    int configurationVersion = 8, particleVersion = 8;
    unsigned maxParticles = 100;
    int localSpace = 1, renderMode = 0, emissions = 1;
    bool killBox = false, killRadius = false;
    M_Vector3 killSize{1, 1, 1};
    PS_Particle particle;
    PS_ParticleEmitter emitter;
    // Each frame has all its blur stages, one after the other. An image without pixels is not carried.
    std::vector<std::vector<Picture>> imageSets = {{{"white.tga", paint(8, 8, {255, 255, 255})}}};
    // Picture i of a set takes its alpha from picture i here, so in modes with alpha pictures this
    // list must be at least as long as imageSets.
    std::vector<std::vector<Picture>> alphaSets = {{{"white.pcx.tga", paint(8, 8, {128, 128, 128})}}};

private:
    // Both the system and its particle carry this record, and both get the particle's values.
    void writeElement(R_MemoryFile& file) const {
        file << PS_ElementRecord << particle.gravityFactor << int(particle.resistanceSpeedMode)
             << int(particle.resistanceSizeMode) << particle.resistance;
    }
    static void writePicture(R_MemoryFile& file, const Picture& picture) {
        file << picture.name;
        if (!picture.image.getWidth()) {
            // A size of 0 stands for a picture that is named but not carried.
            file << 0;
            return;
        }
        const G_Image::Buffer bytes = picture.image.saveBuffer(G_Image::TGA);
        file << int(bytes.size());
        file.write(bytes.data(), unsigned(bytes.size()));
    }
    void writeParticle(R_MemoryFile& file) const {
        // Fields came in with later versions: the highest frame rate with 5, the stretch with 6
        // and the alpha reference with 7. Writing one for an older version would shift what
        // follows it.
        file << PS_ParticleRecord.tag << particleVersion;
        writeElement(file);
        file << int(particle.animationMode) << particle.frameRateMin;
        if (particleVersion >= 5) file << particle.frameRateMax;
        file << int(particle.randomStartFrame) << 1 << particle.rotationMin << particle.rotationMax
             << particle.flags;
        file << particle.sizeGraph << particle.rotationGraph << particle.alphaGraph << particle.colorGraph;
        if (particleVersion >= 6) file << particle.stretchGraph;
        file << particle.blurCount << int(particle.blendMode);
        if (particleVersion >= 7) file << particle.alphaReference;
        file << int(imageSets.size());
        for (std::size_t set = 0; set < imageSets.size(); ++set) {
            // The file counts frames, not pictures: 8 pictures with 2 blur stages are 4 frames.
            // The lower bound of 1 avoids a division by zero when a test asks for no blur stages.
            file << int(imageSets[set].size()) / std::max(particle.blurCount, 1);
            for (std::size_t i = 0; i < imageSets[set].size(); ++i) {
                writePicture(file, imageSets[set][i]);
                // The alpha picture follows its colour picture directly instead of forming a list
                // of its own.
                if (PS_hasAlphaPictures(particle.blendMode)) writePicture(file, alphaSets[set][i]);
            }
        }
    }
    void writeEmitter(R_MemoryFile& file) const {
        // Bare numbers among the fields fill places of the record for which no member is offered
        // to tests.
        file << PS_ParticleEmitterRecord << PS_EmitterRecord;
        file << emitter.emissionRateGraph << emitter.speedGraph << emitter.lifetimeGraph
             << emitter.directionGraph;
        file << emitter.reservedVector1 << emitter.velocitySpread << emitter.position;
        file << emitter.inheritVelocity << emitter.duration << emitter.durationVariation << 1.f << 0
             << int(emitter.looping) << int(emitter.shape);
        file << emitter.reservedVector2 << 1.f << 1.f << 0.f << emitter.innerRadius << emitter.outerRadius;
        file << emitter.boxCorner1 << emitter.boxCorner2;
        file << emitter.sizeScaleGraph << emitter.rotationScaleGraph << int(emitter.lightEnabled)
             << emitter.lightColorGraph << emitter.lightRangeGraph << 1.f << emitter.lightOffset;
    }
};
