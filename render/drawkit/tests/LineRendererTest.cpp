/*
 * Draws lines into a small picture and reads back its pixels and the device's counters. Queued
 * lines reach the picture only through render(), between begin() and show(), and are then
 * forgotten. Flat lines count from 0 to 1 across the picture, while lines in the world go through
 * the camera.
 */
#include "render/drawkit/LineRenderer.h"

#include "render/drawkit/Camera.h"
#include "render/dxshim/tests/Screen.h"

class LineRenderer : public Screen {
protected:
    static constexpr G_Color black{0, 0, 0}, red{255, 0, 0}, green{0, 255, 0};

    unsigned draws() const { return device->getD3DDevice()->counters().draws; }

    R::Camera camera;
    R::LineRenderer lines;
};

TEST_F(LineRenderer, DrawsOverThePictureAndInTheWorld) {
    // What was drawn before leaves its states behind.
    device->setRenderState(D3DRS_FOGENABLE, true);
    device->setRenderState(D3DRS_LIGHTING, true);
    lines.setColor(red);
    lines.drawLine(M_Vector2(0, 0), M_Vector2(1, 1));
    lines.setColor(green);
    lines.drawLine(M_Vector3(-1, -0.7f, 2), M_Vector3(1, -0.7f, 2)); // crosses half of the picture
    begin();
    lines.render(&camera);
    const G_Image image = show();
    EXPECT_EQ(image.getPixel(0, 0), red);
    EXPECT_EQ(image.getPixel(48, 36), red);
    EXPECT_EQ(image.getPixel(63, 47), red);
    EXPECT_EQ(image.getPixel(63, 0), black);
    // At depth 2 the height -0.7 projects to -0.35, and the aspect of 0.75 stretches it: 24 + 11.2
    // + 0.5 gives row 35.
    const int row = int(24 + 0.35f / 0.75f * 24 + 0.5f);
    EXPECT_EQ(image.getPixel(18, row), green);
    EXPECT_EQ(image.getPixel(46, row), green);
    EXPECT_EQ(image.getPixel(14, row), black);
    EXPECT_EQ(image.getPixel(50, row), black);

    begin(); // they are forgotten
    const unsigned before = draws();
    lines.render(&camera);
    EXPECT_EQ(draws(), before);
    EXPECT_EQ(show().getPixel(48, 36), black);
}

TEST_F(LineRenderer, DrawsManyLinesInBatches) {
    for (int i = 0; i < 4096; ++i) lines.drawLine(M_Vector2(0, 0), M_Vector2(1, 0));
    begin();
    unsigned before = draws();
    lines.render(&camera);
    EXPECT_EQ(draws(), before + 1);
    for (int i = 0; i < 4096; ++i) lines.drawLine(M_Vector3(0, 0, 5), M_Vector3(1, 0, 5));
    lines.setColor(green);
    // The 4097th line in the world no longer fits the first batch. No other line covers pixel 10,
    // so its green shows that the remainder is drawn too.
    lines.drawLine(M_Vector3(-9, 0, 5), M_Vector3(0, 0, 5));
    before = draws();
    lines.render(&camera);
    EXPECT_EQ(draws(), before + 2);
    EXPECT_EQ(device->getD3DDevice()->counters().primitives, 4096u + 4097u);
    EXPECT_EQ(show().getPixel(10, 24), green);
}
