# Prints every include that names a folder which the root CMakeLists.txt lists after the file's own:
#
#   awk -f cmake/arrows.awk CMakeLists.txt kavro/CMakeLists.txt $(sources)
#
# The level editor is one program whose folders have an order of their own, that of its list "folders". framework and
# rendering include each other, and those in commands/ count as one. testkit is free: tests of every folder use it.
function folder(path) {
    while (path != "" && !(path in place)) if (!sub("/[^/]*$", "", path)) path = ""
    return path
}
FILENAME == "CMakeLists.txt" { if (match($0, /^add_subdirectory\([^)]*/)) place[substr($0, 18, RLENGTH - 17)] = ++count; next }
FILENAME == "kavro/CMakeLists.txt" && !/^#/ {
    for (i = 1; i <= NF; ++i) {
        ends = sub(/\)$/, "", $i)
        name = "kavro/" $i
        sub("^kavro/commands/.*", "kavro/commands", name)
        if (listing && !(name in place)) place[name] = place["kavro"] - 1 + (listing++) / 100
        if ($i == "set(folders") listing = 1
        if (ends) listing = 0
        if (name == "kavro/framework") place["kavro/rendering"] = place[name]
    }
    next
}
FNR == 1 { own = folder(FILENAME) }
/^#include "/ && own != "" && own != "testkit" {
    included = folder(substr($2, 2, length($2) - 2))
    if (place[included] > place[own]) { print FILENAME ":" FNR ": " own " must not know " included; found = 1 }
}
END { exit found }
