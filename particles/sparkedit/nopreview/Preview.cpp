#include "particles/sparkedit/preview/Preview.h"

#include "bedrock/Exception.h"

// Stands in for the preview in builds that lack it: "Run" says so, and nothing else is ever called.

struct PSE_Preview::Scene {};

class PSE_NoPreviewException : public R_Exception {
public:
    PSE_NoPreviewException() { setError("This build of the editor has no preview."); }
};

PSE_Preview::PSE_Preview(PSE_Configuration&) { R_throw<PSE_NoPreviewException>(); }
PSE_Preview::~PSE_Preview() = default;
bool PSE_Preview::start() { return false; }
void PSE_Preview::reset() {}
bool PSE_Preview::step() { return false; }
void PSE_Preview::draw() {}
void PSE_Preview::setPause(bool) {}
bool PSE_Preview::isPaused() const { return false; }
void PSE_Preview::setClockPause(bool) {}
void PSE_Preview::setAmbientOverride(bool) {}
int PSE_Preview::getParticleCount() const { return 0; }
int PSE_Preview::getMaximumParticleCount() const { return 0; }
