/*
 * Gives a test a 64 x 48 device and the means to draw a frame and read it back. A test calls
 * begin, issues its draw calls and ends with show, which returns the finished picture. The two
 * belong in pairs, since one opens the scene and the other closes it. The counters behind count
 * belong to a single shared object, so the constructor clears them for each test.
 */
#pragma once

#include "outside/mathgfx/Image.h"
#include "render/dxshim/Direct3D.h"
#include "render/dxshim/Stats.h"
#include "render/dxshim/VFormat.h"
#include "testkit/Errors.h"

#include <gtest/gtest.h>

#include <cstdlib>

// A device with a small picture.
class Screen : public testing::Test {
protected:
    static constexpr int width = 64, height = 48;

    // The members below are built before this body runs, so whatever creating the device counted
    // is cleared too.
    Screen() { D::Stats::getInstance()->clear(); }

    void begin(const G_Color& colour = {0, 0, 0}) {
        device->clearScreen(colour, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
        device->beginScene();
    }
    G_Image show() {
        device->endScene();
        device->swapScreen();
        G_Image image;
        device->grabScreen(&image);
        return image;
    }

    // Vertices with a position and some colours and sets of texture coordinates.
    static D::VFormat format(int colours = 0, int uvs = 0, int uvSize = 2) {
        D::VFormat result;
        result.setPositionCount(1);
        result.setColorCount(colours);
        result.setUVCount(uvs);
        result.setUVSize(0, uvSize);
        result.validate();
        return result;
    }

    static int count(D::Stats::DynamicStat stat) { return D::Stats::getInstance()->get(stat); }
    static int count(D::Stats::StaticStat stat) { return D::Stats::getInstance()->get(stat); }

    // Whether two colours are the same but for rounding and alpha.
    static testing::AssertionResult isNear(const G_Color& found, const G_Color& expected) {
        // Channels may be off by up to 2; a difference of 3 fails.
        const auto differ = [](int a, int b) { return std::abs(a - b) > 2; };
        if (!differ(found.r, expected.r) && !differ(found.g, expected.g) && !differ(found.b, expected.b))
            return testing::AssertionSuccess();
        return testing::AssertionFailure()
               << "found " << int(found.r) << ' ' << int(found.g) << ' ' << int(found.b) << ", expected "
               << int(expected.r) << ' ' << int(expected.g) << ' ' << int(expected.b);
    }

    D::Direct3D direct3d;
    D::Device* device = direct3d.createDevice(nullptr, width, height, D::Direct3D::Windowed);
};

using testkit::errorOf;
