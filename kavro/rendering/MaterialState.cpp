/*
 * Derives blending, alpha test and depth writing from the surface kind, judging a reflecting kind
 * by the plain, alpha-tested or edge-blended kind beneath it; textures, alpha reference and
 * sidedness are left for the caller.
 */
#include "kavro/rendering/MaterialState.h"

KV_MaterialState::KV_MaterialState(KV_SurfaceKind kind) : kind(kind) {
    switch (withoutReflection(kind)) {
    case KV_SurfaceKind::AlphaTest:
        alphaTest = true;
        break;
    case KV_SurfaceKind::EdgeBlend:
        // Edge blending also needs everything set for alpha blending.
        alphaTest = true;
        [[fallthrough]];
    case KV_SurfaceKind::AlphaBlend:
    case KV_SurfaceKind::Exit:
        blend = Alpha;
        zWrite = false;
        break;
    case KV_SurfaceKind::Additive:
    case KV_SurfaceKind::Trigger:
        blend = Additive;
        zWrite = false;
        break;
    case KV_SurfaceKind::Unset:
    case KV_SurfaceKind::Plain:
    case KV_SurfaceKind::Detail:
    case KV_SurfaceKind::NoMaterial:
    case KV_SurfaceKind::Reflecting:
        break;
    }
}
