#pragma once

class PSE_Configuration;

// The sample effects, as a person would make them in the editor. The pictures and their container scripts lie
// in the current folder.
void makeFire(PSE_Configuration& effect);
void makeSmoke(PSE_Configuration& effect);
void makeSparks(PSE_Configuration& effect);
