/*
 * Tests the device wrapper: presenting and reading back the screen, skipping repeated states,
 * recovering from a lost device and replacing the device. The fixture's Direct3D device can be
 * lost and given back on demand and counts the states that reach it. A last test covers the
 * statistics' names.
 */
#include "render/dxshim/VBuffer.h"
#include "render/dxshim/tests/Screen.h"

#include <gmock/gmock.h>

#include <optional>

TEST_F(Screen, ShowsWhatWasPresentedLast) {
    begin({10, 20, 30});
    // A clear is confined to the viewport, so (7, 3) is the last pixel inside it, and (8, 3) and
    // (7, 4) are the first outside.
    device->setViewport(0, 0, 8, 4);
    device->clearScreen({200, 100, 50}, D3DCLEAR_TARGET);
    const G_Image image = show();
    ASSERT_EQ(image.getWidth(), width);
    ASSERT_EQ(image.getHeight(), height);
    EXPECT_EQ(image.getPixel(7, 3), G_Color(200, 100, 50));
    EXPECT_EQ(image.getPixel(8, 3), G_Color(10, 20, 30));
    EXPECT_EQ(image.getPixel(7, 4), G_Color(10, 20, 30));

    // Only the top-left part; clearing nothing changes nothing.
    begin({10, 20, 30});
    device->clearScreen({1, 2, 3}, 0);
    device->endScene();
    device->swapScreen(8, 4);
    G_Image part;
    device->grabScreen(&part);
    EXPECT_EQ(part.getPixel(7, 3), G_Color(10, 20, 30));
    // Lies outside the part presented, hence empty even in alpha.
    EXPECT_EQ(part.getPixel(8, 3), G_Color(0, 0, 0, 0));
}

TEST_F(Screen, SetsTheSameStateOnce) {
    D::VBuffer points(1, 0, format());
    points.lock();
    points.setPosition(0, 0, {0, 0, 0});
    points.unlock();
    device->setVBuffer(&points);
    begin();
    // The counter is read after a draw, so a state that is passed on only when drawing is seen as
    // well.
    const auto setAndDraw = [&](D3DCMPFUNC function) {
        device->setRenderState(D3DRS_ZFUNC, function);
        device->drawPrimitive(D3DPT_POINTLIST, 0, 1);
        return device->getD3DDevice()->counters().states;
    };
    const unsigned first = setAndDraw(D3DCMP_LESS);
    EXPECT_EQ(setAndDraw(D3DCMP_LESS), first);
    // Both the device and the statistics ignore the repeated call.
    EXPECT_EQ(count(D::Stats::SetRenderState), 1);
    EXPECT_EQ(setAndDraw(D3DCMP_GREATER), first + 1);
    EXPECT_EQ(count(D::Stats::SetRenderState), 2);
}

TEST_F(Screen, ComesBackAfterItWasLost) {
    device->setRenderState(D3DRS_LIGHTING, false);
    // A dynamic buffer, because Direct3D refuses a reset while resources in its default pool
    // exist. It is optional so that the test can destroy it midway.
    std::optional<D::VBuffer> dynamic(std::in_place, 3, D::VBuffer::Dynamic, format());
    EXPECT_THAT(errorOf([&] { device->reset(); }), testing::StartsWith("TestCooperativeLevel failed - "));
    device->getD3DDevice()->lose();
    EXPECT_THROW(device->swapScreen(), D::Exception_DeviceLost*);
    // Still lost: false means try again later, not an error.
    EXPECT_FALSE(device->reset());
    device->getD3DDevice()->giveBack();
    EXPECT_THAT(errorOf([&] { device->reset(); }), testing::StartsWith("Reset failed - "));
    // Destroys the buffer, not the device; the next reset can then succeed.
    dynamic.reset();
    EXPECT_TRUE(device->reset());

    // The device has forgotten its states, and so has the wrapper.
    D::Stats::getInstance()->clear();
    device->setRenderState(D3DRS_LIGHTING, false);
    // The same value as before the loss, yet it must be sent again.
    EXPECT_EQ(count(D::Stats::SetRenderState), 1);
    begin({9, 9, 9});
    EXPECT_EQ(show().getPixel(0, 0), G_Color(9, 9, 9));
}

TEST_F(Screen, ReplacesItsDeviceOnlyByOneThatWorks) {
    EXPECT_THAT(errorOf([&] { direct3d.createDevice(nullptr, 0, 0, 1); }),
                testing::StartsWith("CreateDevice failed - "));
    // The failed attempt must leave the old device in place.
    EXPECT_EQ(D::Device::getInstance(), device);
    device = direct3d.createDevice(nullptr, 2 * width, height, D::Direct3D::Windowed);
    EXPECT_EQ(D::Device::getInstance(), device);
    begin({7, 8, 9});
    // The last column of the doubled width, which the old screen didn't have.
    EXPECT_EQ(show().getPixel(2 * width - 1, 0), G_Color(7, 8, 9));
}

TEST(Stats, KnowTheirNames) {
    EXPECT_STREQ(D::Stats::getName(D::Stats::DynamicStat(12)), "DrawIndexedPrimitive");
    EXPECT_STREQ(D::Stats::getName(D::Stats::StaticStat(5)), "Texture bytes");
    // The first value past the last name, and below it one before the first.
    EXPECT_STREQ(D::Stats::getName(D::Stats::DynamicStat(15)), "???");
    EXPECT_STREQ(D::Stats::getName(D::Stats::StaticStat(-1)), "???");
}
