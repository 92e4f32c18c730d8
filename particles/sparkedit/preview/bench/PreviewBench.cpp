/*
 * Times two things on the fire sample: a frame that advances the clock and draws, and an update
 * that is drawn while the clock is paused. The fixture sets up the device, loads the effect and
 * starts the preview before the timing begins, and takes them down in the opposite order.
 */
#include "bedrock/File.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/Driver.h"
#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/preview/Preview.h"
#include "platform/mfc/Archive.h"

#include <benchmark/benchmark.h>

// What an artist waits for: an edit until it is seen, and a frame. Both beside the time that a frame has at
// the usual limit of 85 in a second.
struct FireBench : benchmark::Fixture {
    void SetUp(benchmark::State&) override {
        R_File::setArchiveHandling(0);
        device = std::make_unique<P_Device>();
        P_Driver& driver = *device->getFirstDriver();
        driver.init();
        device->getFirstCPUDriver()->init();
        driver.setWindowMode(nullptr, 640, 480, P_DisplayMode::MULTISAMPLE_NONE);
        CFile file(SAMPLES "/effects/fire.pse", CFile::modeRead);
        CArchive archive(&file, CArchive::load);
        effect.load(archive, true, nullptr);
        preview = std::make_unique<PSE_Preview>(effect);
        preview->start();
        // 60 steps of 0.05 play 3 seconds in advance, so that the timing does not begin with an
        // empty effect.
        for (int i = 0; i < 60; ++i) preview->advance(0.05f);
    }
    void TearDown(benchmark::State&) override {
        // The preview draws with the device, so it has to go first.
        preview.reset();
        device.reset();
    }

    std::unique_ptr<P_Device> device;
    PSE_Configuration effect;
    std::unique_ptr<PSE_Preview> preview;
};

BENCHMARK_F(FireBench, Frame)(benchmark::State& state) {
    for (auto _ : state) {
        preview->advance(1 / 85.f);
        preview->draw();
    }
}

BENCHMARK_F(FireBench, EditWhileItStandsStill)(benchmark::State& state) {
    preview->setClockPause(true);
    for (auto _ : state) {
        preview->update();
        preview->draw();
    }
}
