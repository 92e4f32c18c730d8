// Makes the sample figure:  makefigure figure.glb

#include "samples/models/Figure.h"

#include <cstdio>
#include <string_view>

int main(int argc, char** argv) {
    const bool asksForHelp = argc > 1 && argv[1] == std::string_view("--help");
    // The count is tested first, so argv[1] is not read when it is missing. A call for help also
    // lands here, through its dash.
    if (argc != 2 || *argv[1] == '-') {
        std::fputs("Usage: makefigure FILE.glb\n\nWrites the sample figure, a scene with a skin and a walk, "
                   "into the file.\n",
                   asksForHelp ? stdout : stderr);
        return asksForHelp ? 0 : 2;
    }
    const tinygltf::Model model = buildFigure();
    // The flags embed images and buffers, turn off pretty printing and choose the binary form.
    if (tinygltf::TinyGLTF().WriteGltfSceneToFile(&model, argv[1], true, true, false, true)) return 0;
    std::fprintf(stderr, "makefigure: cannot write %s\n", argv[1]);
    return 1;
}
