#include "kavro/rendering/MaterialState.h"

KV_MaterialState::KV_MaterialState(int kind) : kind(kind) {
    switch (kind) {
    case 1:
    case 10:
    case 13:
    case 16:
    case 19:
        alphaTest = true;
        break;
    case 2:
    case 6:
        blend = Alpha;
        zWrite = false;
        break;
    case 3:
    case 11:
    case 14:
    case 17:
    case 20:
        alphaTest = true;
        blend = Alpha;
        zWrite = false;
        break;
    case 4:
    case 7:
        blend = Additive;
        zWrite = false;
        break;
    }
}
