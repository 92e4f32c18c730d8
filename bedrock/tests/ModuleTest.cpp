#include "platform/services/Module.h"

#include "bedrock/System.h"
#include "platform/services/Files.h"

#include <gmock/gmock.h>

TEST(Module, SharesTheSystemObjectOfTheProgramAndLeavesItAlone) {
    for (int i = 0; i < 2; ++i) {
        platform::Module module;
        ASSERT_TRUE(module.load(LOADED_MODULE)) << platform::lastError();
        EXPECT_EQ(module.function<R_System*()>("systemOfModule")(), Sys);
        EXPECT_EQ(module.find("nothing"), nullptr);
    }
    Sys->verbose("still here\n");
}

TEST(Module, TellsWhyAFileCannotBeLoaded) {
    platform::Module module;
    EXPECT_FALSE(module.load("no-such-module.so"));
    EXPECT_THAT(platform::lastError(), testing::HasSubstr("no-such-module.so"));
    EXPECT_FALSE(module.isLoaded());
}
