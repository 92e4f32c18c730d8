/*
 * Exchanges an emitter's timing, shape, place and velocity with the page, and opens its four
 * curves. The shape decides which fields count: a new choice in that list runs enableFields(), and
 * the exchange drops a greyed field's input if it is out of range. Some limits come from fields
 * read just before, so the order of the exchange matters.
 */
#include "particles/sparkedit/pages/EmitterFormView.h"

#include "particles/sparkedit/model/Emitter.h"
#include "particles/sparkedit/pages/Fields.h"
#include "platform/windows/MessageMap.h"

IMPLEMENT_DYNAMIC(CEmitterFormView, CBaseFormView)

enum {
    cycleVariation = 1002,
    cycleLength = 1039,
    burstCount,
    shape,
    emissionType,
    // The four graph buttons must stay consecutive, 1046 to 1049, because the message map takes
    // them as one range.
    rateGraph = 1046,
    velocityGraph,
    lifetimeGraph,
    directionGraph,
    hotspot = 1078,
    falloff,
    inheritVelocity = 1083,
    looping = 1091
};
static constexpr int velocityRange[] = {1068, 1032, 1033}, position[] = {1069, 1070, 1071},
                     squareMinimum[] = {1072, 1073, 1074}, squareMaximum[] = {1075, 1076, 1077};

BEGIN_MESSAGE_MAP(CEmitterFormView, CBaseFormView)
ON_CBN_SELCHANGE(shape, &CEmitterFormView::enableFields)
ON_COMMAND_RANGE(rateGraph, directionGraph, &CEmitterFormView::OnGraph)
END_MESSAGE_MAP()

void CEmitterFormView::fillLists() {
    // Positions must match the stored values, as enableFields() compares the position with
    // PS_EmitterShape::Box.
    fields::fillList(*this, shape, {"Square", "Sphere"});
    fields::fillList(*this, emissionType, {"Pulse", "Burst"});
}

void CEmitterFormView::DoDataExchange(CDataExchange* dx) {
    CBaseFormView::DoDataExchange(dx);
    PSE_Emitter::Values& emitter = values<PSE_Emitter>().values;
    fields::exchangeChoice(dx, shape, emitter.shape);
    fields::exchangeChoice(dx, emissionType, emitter.emissionType);
    fields::exchange(dx, cycleLength, emitter.cycleLength, 0, 100000);
    // The length just read is the limit: with 500 typed above, the variation may be 0 to 500.
    fields::exchange(dx, cycleVariation, emitter.cycleVariation, 0, emitter.cycleLength);
    fields::exchangeCheck(dx, looping, emitter.looping);
    fields::exchange(dx, burstCount, emitter.burstCount, 1, 100);
    fields::exchange(dx, velocityRange, emitter.velocityRange, 0, 200);
    fields::exchange(dx, position, emitter.position, -100, 100);
    fields::exchange(dx, inheritVelocity, emitter.inheritVelocity, -10, 10);
    fields::exchange(dx, squareMinimum, emitter.squareMinimum, -1000, 1000);
    // Each axis has its own lower limit, so this cannot be one call for the vector: a minimum of
    // -5 on X admits -5 to 1000 there.
    for (int axis = 0; axis != 3; ++axis)
        fields::exchange(dx, squareMaximum[axis], emitter.squareMaximum[axis], emitter.squareMinimum[axis],
                         1000);
    fields::exchange(dx, hotspot, emitter.hotspot, 0, 1000);
    fields::exchange(dx, falloff, emitter.falloff, emitter.hotspot, 1000);
}

void CEmitterFormView::enableFields() {
    const bool isSquare = fields::getChoice(*this, shape) == int(PS_EmitterShape::Box);
    // The arrays decay to plain pointers here, hence the three ids spelled out below.
    for (const auto& corner : {squareMinimum, squareMaximum})
        fields::enable(*this, {corner[0], corner[1], corner[2]}, isSquare);
    fields::enable(*this, {hotspot, falloff}, !isSquare);
}

void CEmitterFormView::OnGraph(UINT button) {
    const auto& emitter = values<PSE_Emitter>();
    // Only ids of the range arrive, so what is left at the end is directionGraph.
    openGraph(button == rateGraph       ? emitter.rate
              : button == velocityGraph ? emitter.velocity
              : button == lifetimeGraph ? emitter.lifetime
                                        : emitter.direction);
}
