/*
 * Checks the text output by catching it in a list, first its margins and length limit, then the
 * profile table printed through it. The fixture registers itself as the receiver for the length of
 * one test and takes itself out afterwards, since the receiver is shared by the whole program.
 */
#include "runtime/zoneaids/Verbose.h"

#include "bedrock/Profile.h"
#include "bedrock/System.h"

#include <gmock/gmock.h>

#include <cmath>
#include <string>

namespace {

struct Verbose : testing::Test, X_VerboseObjectInterface {
    Verbose() { X_Verbose::setVerboseObject(this); }
    ~Verbose() override { X_Verbose::setVerboseObject(nullptr); }
    void print(const char* line) override { lines.push_back(line); }
    void printProgress(const char* line) override { lines.push_back(std::string("progress ") + line); }

    std::vector<std::string> lines;
};

// Spins instead of sleeping until the application's clock has moved on, so the scope around it
// gets at least this much time.
void work(double seconds) {
    for (const double end = Sys->getAppAge() + seconds; Sys->getAppAge() < end;) {
    }
}

} // namespace

TEST_F(Verbose, IndentsAndCutsLines) {
    X_Verbose::addMargin(4);
    X_Verbose::print("%d rooms\n", 3);
    X_Verbose::printProgress("%d%%", 50);
    X_Verbose::printFormatted("100%s\n");
    // A line holds 4095 characters, margin included: 4 blanks leave room for 4091 of the 5000.
    X_Verbose::print("%s", std::string(5000, 'x').c_str());
    X_Verbose::addMargin(5000);
    X_Verbose::print("nothing of this fits");
    X_Verbose::addMargin(-5005);
    X_Verbose::print("a margin below zero");
    // The four margin changes add up to 0, as the margin outlives the test.
    X_Verbose::addMargin(1);
    EXPECT_THAT(lines, testing::ElementsAre("    3 rooms\n", "progress     50%", "100%s\n",
                                            "    " + std::string(4091, 'x'), std::string(4095, ' '),
                                            "a margin below zero"));
    X_Verbose::setVerboseObject(nullptr);
    X_Verbose::print("nobody hears this");
    EXPECT_EQ(lines.size(), 6u);
}

TEST_F(Verbose, CountsTheTimeOfNestedScopesOnce) {
    R_Profile::reset();
    R_Profile::enableProfiling(true);
    R_Profile::startFrame();
    {
        R_Profile outer("outer");
        work(0.01);
        // Starts while outer is still open. Outer should get about 10 ms and inner 30; counting
        // inner in both would push the sum of the percentages far above 100.
        R_Profile inner("inner");
        work(0.03);
    }
    R_Profile::endFrame();
    R_Profile::enableProfiling(false);
    X_Verbose::printProfileEntries("100%s done");

    ASSERT_EQ(lines.size(), 8u);
    EXPECT_EQ(lines[1], "100%s done");
    double percents = 0;
    for (int i = 3; i <= 5; ++i) {
        float seconds = 0, percent = 0;
        ASSERT_EQ(std::sscanf(lines[i].c_str(), "%fs %f%%", &seconds, &percent), 2) << lines[i];
        EXPECT_GE(percent, 0) << lines[i];
        percents += percent;
    }
    EXPECT_NEAR(percents, 100, 0.2);
    EXPECT_THAT(lines[4], testing::HasSubstr("x     1 (n:     0 d:     0  +0.000MB)  inner\n"));
    EXPECT_THAT(lines[5], testing::EndsWith("Unclassified\n"));
    EXPECT_THAT(lines[6], testing::HasSubstr("100.0%"));
}
