#pragma once

#include <tiny_gltf.h>

// A small figure that walks: two skinned meshes with a picture each, on a skeleton below an empty node.
tinygltf::Model buildFigure();
