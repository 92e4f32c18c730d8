#pragma once

class KV_Command;
class KV_Polygon;

// Makes a mesh of its own of everything that hangs together with a polygon, as one step. False, and nothing
// has happened, when that is the whole mesh.
bool separateMesh(KV_Polygon* start, KV_Command* command);
