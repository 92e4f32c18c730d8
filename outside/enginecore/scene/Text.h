#pragma once

#include "outside/enginecore/scene/BitmapInterface.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <string>

class P_Font;

// A text on the screen, in Windows-1252. Its size follows from its letters; "\n" begins a new line.
class P_Text : public P_VirtualObject, public P_BitmapInterface {
public:
    P_Text(P_Font* font, int referencePoint); // the font belongs to the caller

    const char* getObjectType() const override { return "P_Text"; }

    void setText(const char* text);
    const char* getText() const { return m_text.c_str(); }

    bool isInsideViewVolume(P_Camera*) override { return true; }

protected:
    bool executeVisible() override;

private:
    P_Font* m_font;
    std::string m_text;
};
