# Sourced by ./run and ./test: installs the Debian packages that are missing, and nothing twice.

here=$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)

as_root() {
    if [ "$(id -u)" = 0 ]; then "$@"; else sudo "$@"; fi
}

# Triangle lies in Debian's non-free component. The pin keeps everything else of that component out.
offer_triangle() {
    [ -n "$(apt-cache madison libtriangle-dev)" ] && return
    local release mirror key
    release=$(. /etc/os-release && echo "$VERSION_CODENAME")
    mirror=$(apt-cache policy | grep -oE 'https?://[^ ]+/debian/? ' | sed -n '1s/ //p' || true)
    # apt wants the same key named for every line of one source.
    key=$(grep -hoE '/[^ ]*debian-archive-keyring[^] ]*' /etc/apt/sources.list /etc/apt/sources.list.d/* 2>/dev/null | sed -n 1p || true)
    echo "Adding Debian's non-free component for libtriangle-dev alone."
    as_root tee /etc/apt/sources.list.d/triangle.list >/dev/null <<LIST
deb ${key:+[signed-by=$key] }${mirror:-http://deb.debian.org/debian} $release non-free
LIST
    as_root tee /etc/apt/preferences.d/triangle >/dev/null <<PIN
Package: *
Pin: release c=non-free
Pin-Priority: -1

Package: libtriangle-dev libtriangle-1.6 triangle-bin
Pin: release c=non-free
Pin-Priority: 500
PIN
    as_root apt-get update -qq
}

set_up() {
    local missing=()
    for package in $(grep -v '^#' "$here/packages.txt"); do
        dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null | grep -qx installed || missing+=("$package")
    done
    [ ${#missing[@]} = 0 ] && return
    echo "Installing ${missing[*]}"
    as_root apt-get update -qq
    case " ${missing[*]} " in *" libtriangle-dev "*) offer_triangle ;; esac
    as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
}

# On a terminal, one line that tells how far the build is.
show_progress() {
    local line
    if [ ! -t 2 ]; then
        cat >/dev/null
        return
    fi
    while IFS= read -r line; do
        [[ $line =~ ^\[([0-9]+)/([0-9]+)\] ]] || continue
        printf '\r\033[KBuilding: step %s of %s' "${BASH_REMATCH[1]}" "${BASH_REMATCH[2]}" >&2
    done
    printf '\r\033[K' >&2
}

# Configures a preset once and builds it; prints the build only when it fails or has something to say.
build() {
    local preset=$1 log=build/$1.log
    shift
    mkdir -p build
    if ! { [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset"; } >"$log" 2>&1 ||
        ! cmake --build --preset "$preset" "$@" 2>&1 | tee -a "$log" | show_progress; then
        cat "$log" >&2
        return 1
    fi
}
