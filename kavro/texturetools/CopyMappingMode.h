#pragma once

#include "kavro/framework/SubMode.h"
#include "scenedoc/entities/Reference.h"

class KV_Polygon;

// The next polygon that is clicked gets the texture coordinates of the one under the mouse, which run on over
// their common edge.
class KV_CopyMappingMode : public KV_SubMode {
public:
    KV_CopyMappingMode() : KV_SubMode(IDC_CROSS, "Copy mapping coordinates") {}
    CString getNextStep() const override {
        return "Click a face beside this one: the texture goes on over the edge. Escape leaves.";
    }
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    void onMouseMove(unsigned, int, int) override {}
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

private:
    void copyTo(KV_Polygon& target);

    KV_Reference<KV_Polygon> m_source;
};
