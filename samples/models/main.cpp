// Makes the sample figure:  makefigure figure.glb

#include "samples/models/Figure.h"

#include <cstdio>

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "Usage: makefigure FILE.glb\n");
        return 2;
    }
    const tinygltf::Model model = buildFigure();
    if (tinygltf::TinyGLTF().WriteGltfSceneToFile(&model, argv[1], true, true, false, true)) return 0;
    std::fprintf(stderr, "makefigure: cannot write %s\n", argv[1]);
    return 1;
}
