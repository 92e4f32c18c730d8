#include "kavro/framework/MainModes.h"

void KV_MainMode::enter() {
    installMenu();
    buildAccelerators();
}
