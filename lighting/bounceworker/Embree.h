/*
 * Lets the callers use the ray calls of Embree 3 whichever of the two versions is installed, with
 * version 3 taken first. For Embree 4 the wrappers move the flags and the context into the
 * arguments structure that its calls expect.
 */
#pragma once

#if __has_include(<embree3/rtcore.h>)
#include <embree3/rtcore.h>
#else
#include <embree4/rtcore.h>

// What Embree 4 calls or passes otherwise, in the shape of Embree 3.
struct RTCIntersectContext : RTCRayQueryContext {
    // Embree 4 takes the flags with each call, so they are kept here until then.
    RTCRayQueryFlags flags;
};
constexpr RTCRayQueryFlags RTC_INTERSECT_CONTEXT_FLAG_COHERENT = RTC_RAY_QUERY_FLAG_COHERENT;

inline void rtcInitIntersectContext(RTCIntersectContext* context) {
    rtcInitRayQueryContext(context);
    context->flags = RTC_RAY_QUERY_FLAG_INCOHERENT;
}

// An overload of the library's function. The inner call has the arguments last and so reaches the
// library, not this wrapper again.
inline void rtcIntersect1(RTCScene scene, RTCIntersectContext* context, RTCRayHit* ray) {
    RTCIntersectArguments arguments;
    rtcInitIntersectArguments(&arguments);
    arguments.flags = context->flags;
    arguments.context = context;
    rtcIntersect1(scene, ray, &arguments);
}

inline void rtcIntersect16(const int* wanted, RTCScene scene, RTCIntersectContext* context,
                           RTCRayHit16* rays) {
    RTCIntersectArguments arguments;
    rtcInitIntersectArguments(&arguments);
    arguments.flags = context->flags;
    arguments.context = context;
    rtcIntersect16(wanted, scene, rays, &arguments);
}

// The result points to the context, which has to outlive the call it is used for.
inline RTCOccludedArguments occludedArguments(RTCIntersectContext* context) {
    RTCOccludedArguments arguments;
    rtcInitOccludedArguments(&arguments);
    arguments.flags = context->flags;
    arguments.context = context;
    return arguments;
}

inline void rtcOccluded1(RTCScene scene, RTCIntersectContext* context, RTCRay* ray) {
    RTCOccludedArguments arguments = occludedArguments(context);
    rtcOccluded1(scene, ray, &arguments);
}

inline void rtcOccluded16(const int* wanted, RTCScene scene, RTCIntersectContext* context, RTCRay16* rays) {
    RTCOccludedArguments arguments = occludedArguments(context);
    rtcOccluded16(wanted, scene, rays, &arguments);
}
#endif
