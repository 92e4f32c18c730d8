#pragma once

#include "kavro/framework/SubMode.h"
#include "scenedoc/entities/Reference.h"

class KV_LevelEntity;
class KV_Polygon;

// Turns and moves the object under the mouse until its polygon there lies in the plane of the one that the
// next click names, and faces the same way. A mesh in a prefab takes the prefab along.
class KV_AlignObjectsMode : public KV_SubMode {
public:
    KV_AlignObjectsMode() : KV_SubMode(210, "Align Objects") {}
    CString getNextStep() const override {
        return "Click the face of another object, with which this one is to lie in line. Escape leaves.";
    }
    void enter() override;
    bool canExecute() override;
    const char* getRefusal() const override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    void onMouseMove(unsigned, int, int) override {}
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

private:
    void align(KV_LevelEntity* moved, const KV_Polygon& source, const KV_Polygon& target);

    KV_Reference<KV_Polygon> m_source;
};
