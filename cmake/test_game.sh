# test_game.sh COMPILER LINKOPTIONS: makes the least game as others do, with the installed folder alone, and starts it
# where it was made and as it ships. Called in the build folder; the options are those that its libraries ask for.
set -e
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
cmake --install . --prefix "$folder/tools" >/dev/null

# Each header finds what it includes, and needs no package.
cd "$folder/tools/include"
find . -name '*.h' | sed 's/.*/#include "&"/' | "$1" -std=c++20 -I. -E -x c++ - >/dev/null

# A driver that works tells its memory.
starts() {
    QT_QPA_PLATFORM=offscreen "$1" &
    for _ in $(seq 1200); do
        grep -qs "texture memory" "$(dirname "$1")"/verbose*.txt && break
        sleep 0.1
    done
    kill $!
    wait $! || true
    grep "texture memory" "$(dirname "$1")"/verbose*.txt
}
cp -r "$folder/tools/bin/samples/game" "$folder"
cmake -G Ninja -S "$folder/game" -B "$folder/build" -D CMAKE_CXX_COMPILER="$1" -D CMAKE_EXE_LINKER_FLAGS="$2" \
    -D CMAKE_PREFIX_PATH="$folder/tools"
cmake --build "$folder/build"
starts "$folder/build/game"
cmake --install "$folder/build" --prefix "$folder/shipped"
test ! -e "$folder/shipped/lib/libzorvel_video.so" # it brings FFmpeg, and the game has no films
rm -r "$folder/tools"
starts "$folder/shipped/bin/game"
