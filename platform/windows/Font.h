#pragma once

#include "platform/windows/Types.h"

#include <memory>

class QFont;

// What a CDC or a window writes with.
class CFont {
public:
    CFont() = default; // the desktop's
    explicit CFont(const QFont& font);
    // In tenths of a point. Names of fonts that only another desktop has stand for the nearest one here.
    BOOL CreatePointFont(int size, const char* face);

    const QFont& font() const;

private:
    std::shared_ptr<const QFont> m_font;
};
