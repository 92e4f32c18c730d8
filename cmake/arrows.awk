# Prints every include that names a folder which the root CMakeLists.txt lists after the file's own:
#
#   awk -f cmake/arrows.awk CMakeLists.txt kavro/CMakeLists.txt $(sources)
#
# The folders of the level editor have an order of their own in its CMakeLists.txt; framework and rendering are one
# library. testkit is free: tests of every folder use it.
function folder(path) {
    while (path != "" && !(path in place)) if (!sub("/[^/]*$", "", path)) path = ""
    return path
}
FILENAME == "CMakeLists.txt" { if (match($0, /^add_subdirectory\([^)]*/)) place[substr($0, 18, RLENGTH - 17)] = ++count; next }
FILENAME == "kavro/CMakeLists.txt" {
    if (match($0, /^add_subdirectory\([^)]*/))
        place["kavro/" substr($0, 18, RLENGTH - 17)] = place["kavro"] - 1 + ++inner / 100
    place["kavro/rendering"] = place["kavro/framework"]
    next
}
FNR == 1 { own = folder(FILENAME) }
/^#include "/ && own != "" && own != "testkit" {
    included = folder(substr($2, 2, length($2) - 2))
    if (place[included] > place[own]) { print FILENAME ":" FNR ": " own " must not know " included; found = 1 }
}
END { exit found }
