#include "kavro/framework/MainModes.h"

void KV_MainMode::enter() {
    installMenu();
    buildAccelerators();
}

CString KV_MainMode::getNextStep() const {
    return CString(m_click) + " Hold Space to fly. The middle mouse button opens the commands.";
}
