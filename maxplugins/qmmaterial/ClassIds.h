#pragma once

#include "platform/max/Animatable.h"

// Scenes store these, and the exporter knows the engine's materials and maps by them.
inline constexpr max::Class_ID QMMATERIAL_CLASS_ID{0x62AF033C, 0x48255D2D},
    QMTEXTURE_CLASS_ID{0x419C2263, 0x450A2D14};
