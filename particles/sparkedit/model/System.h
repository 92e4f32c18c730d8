#pragma once

#include "particles/sparkedit/model/Element.h"

class PSE_Particle;
class PSE_ParticleEmitter;

// A name with three numbers that documents carry and nobody uses.
struct PSE_NamedPart {
    CString name;
    std::uint32_t values[3] = {};
};

// One particle, emitted by one emitter. Both belong to the configuration.
struct PSE_Emission {
    PSE_NamedPart part{"Unnamed Emission"};
    PSE_Particle* particle = nullptr;
    PSE_ParticleEmitter* emitter = nullptr;
    bool enabled = true;
};

// The effect as a whole. Its emissions refer to the configuration's objects, so the configuration reads and
// writes them.
class PSE_System : public PSE_Element {
public:
    PSE_System() : PSE_Element("Unnamed System") {}
    std::unique_ptr<PSE_Base> clone() const override;
    void setDefaults() override;
    void assign(const PSE_Base&) override {} // there is one in each document

    std::vector<std::unique_ptr<PSE_Emission>> emissions; // in the order of the tree
    PSE_NamedPart group;                                  // that holds them
};
