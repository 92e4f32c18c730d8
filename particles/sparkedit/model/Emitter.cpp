/*
 * Builds, copies, stores and loads an emitter, which is four curves and a set of plain values. The
 * constructor registers the curves with the base class, whose assign then covers them, so only the
 * values are copied here. Loading also takes older versions and converts what they kept
 * differently.
 */
#include "particles/sparkedit/model/Emitter.h"

#include "particles/sparkedit/model/EmitterValues.h"
#include "particles/sparkedit/model/NewCurve.h"
#include "particles/sparkedit/model/Records.h"
#include "platform/mfc/MessageBox.h"

PSE_Emitter::PSE_Emitter() : PSE_Emitter("Unnamed Emitter") {}

PSE_Emitter::PSE_Emitter(const char* name)
    : PSE_Base(name), rate(PSE_makeCurve<PSE_NewCurve{0, 100, {20, 40}}>("Emission Rate", 2)),
      velocity(PSE_makeCurve<PSE_NewCurve{0, 10, {0.25f, 0.5f}}>("Velocity m/s", 2)),
      lifetime(PSE_makeCurve<PSE_NewCurve{0, 20, {4, 8}}>("Lifetime t", 2)),
      direction(
          PSE_makeCurve<PSE_NewCurve{-10, 10, {0, 5, 0}}>("Red=X, Green=Y, Blue=Z : Emission Direction", 3)) {
    addGraphs({&rate, &velocity, &lifetime, &direction});
}

std::unique_ptr<PSE_Base> PSE_Emitter::clone() const {
    auto copy = std::make_unique<PSE_Emitter>();
    copy->assign(*this);
    return copy;
}

// The name goes back to "Unnamed Emitter" as well.
void PSE_Emitter::setDefaults() { assign(PSE_Emitter()); }

void PSE_Emitter::assign(const PSE_Base& other) {
    PSE_Base::assign(other);
    values = static_cast<const PSE_Emitter&>(other).values;
}

void PSE_Emitter::store(CArchive& archive) const {
    archive << PSE_EmitterRecord;
    PSE_Base::store(archive);
    archive << rate << velocity << lifetime << direction;
    PSE_exchangeEmitterValues(values, PSE_EmitterRecord.version, PSE_storeInto(archive));
}

// A curve that stays at the one direction that emitters used to have.
static void makeDirection(T_GraphEdit& graph, const M_Vector3& direction) {
    graph.reset();
    const float largest = direction.maxNorm();
    // The next multiple of 5 above the largest component: 7.3 gives 7 / 5 * 5 + 5 = 10, and 0
    // gives 5. From 1e6 on the cap is used, since a larger float may not fit an int.
    const int bound = (largest < 1e6f ? int(largest) : 1'000'000) / 5 * 5 + 5;
    const float range[] = {float(-bound), float(bound)};
    graph.setValueRange(range);
    graph.clearNodes();
    for (const float time : {0.0f, 1.0f}) graph.addNode(time, direction.x, direction.y, direction.z);
}

void PSE_Emitter::load(CArchive& archive) {
    const int version = PSE_readRecordStart(archive, PSE_EmitterRecord);
    PSE_Base::load(archive);
    archive >> rate >> velocity >> lifetime;
    if (version >= 5) archive >> direction;
    PSE_exchangeEmitterValues(values, version, PSE_loadFrom(archive));
    // Only possible now, as the single direction has just been read with the values.
    if (version < 5) makeDirection(direction, values.direction);
    if (version > 1) return;

    // The curve held how many particles there are in a cycle.
    if (values.cycleLength > 1) {
        // A count of 20 in a cycle of 4 becomes a rate of 5.
        for (int layer = 0; layer < rate.getLayerCount(); ++layer)
            rate.scaleLayer(layer, 1 / values.cycleLength);
    } else {
        CString text;
        text.Format("Unable to convert emission number graph of\nemitter \"%s\" to emission rate.",
                    name.GetString());
        // The curve stays as it was read, and loading goes on.
        AfxMessageBox(text, MB_ICONWARNING);
    }
}
