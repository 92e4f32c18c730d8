/*
 * Reads a set in the order of its stream; the emissions gather their picture requests in one
 * place, and combine handles them together at the end.
 */
#include "particles/sparklib/System.h"

#include "particles/sparklib/RecordReading.h"

void PS_System::load(R_MemoryFile& file) {
    PS_readRecordStart(file, PS_SystemRecord);
    PS_Element::load(file);
    PS_ParticleMaterialManager::Requests pictures(*materialManager);
    for (unsigned left = file.readCount(); left > 0; --left) {
        PS_Emission& emission = emissions.append();
        emission.particle.load(file, pictures);
        emission.emitter.load(file);
    }
    pictures.combine(file.getFilename());
}
