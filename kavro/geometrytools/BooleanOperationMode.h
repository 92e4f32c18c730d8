#pragma once

#include "kavro/framework/SubMode.h"
#include "kavro/geometrytools/MeshBoolean.h"
#include "scenedoc/entities/Reference.h"

class KV_LevelEntity;

// Combines the mesh under the mouse with the one that the next click names.
class KV_BooleanOperationMode : public KV_SubMode {
public:
    explicit KV_BooleanOperationMode(int kind);

    void enter() override;
    CString getNextStep() const override;
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    void onMouseMove(unsigned, int, int) override {}
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

private:
    KV_BooleanKind m_kind;
    KV_Reference<KV_LevelEntity> m_first;
};
