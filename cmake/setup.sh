# Sourced by ./run and ./test: installs the Debian packages that are missing, and nothing twice.

here=$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)

as_root() {
    if [ "$(id -u)" = 0 ]; then "$@"; else sudo "$@"; fi
}

install_packages() {
    as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
        -o DPkg::Lock::Timeout=600 "$@" >/dev/null
}

# Triangle lies in Debian's non-free component. Sources of its own bring it, for this one installation: those of the
# system stay as they are.
install_triangle() {
    if [ -n "$(apt-cache madison libtriangle-dev)" ]; then
        install_packages libtriangle-dev
        return
    fi
    local release mirror own installed=1
    release=$(. /etc/os-release && [ "$ID" = debian ] && echo "${VERSION_CODENAME:-}" || true)
    if [ -n "$release" ]; then # systems derived from Debian have code names of their own
        echo "Taking libtriangle-dev from Debian's non-free component."
        mirror=$(apt-cache policy | grep -oE 'https?://[^ ]+/debian/? ' | sed -n '1s/ //p' || true)
        own=$(mktemp -d)
        chmod 755 "$own" # apt reads it as another user
        mkdir -p "$own/lists/partial" "$own/cache/archives/partial"
        echo "deb [signed-by=/usr/share/keyrings/debian-archive-keyring.gpg]" \
            "${mirror:-http://deb.debian.org/debian} $release non-free" >"$own/sources.list"
        local sources=(-o "Dir::Etc::SourceList=$own/sources.list" -o Dir::Etc::SourceParts=-
            -o "Dir::State::Lists=$own/lists" -o "Dir::Cache=$own/cache")
        as_root apt-get "${sources[@]}" update -qq --error-on=any &&
            install_packages "${sources[@]}" libtriangle-dev && installed=0
        as_root rm -r "$own"
    fi
    [ $installed = 0 ] || echo "Please install libtriangle-dev by hand: https://packages.debian.org/libtriangle-dev" >&2
    return $installed
}

# Of the lists in cmake/packages that are named.
set_up() {
    local missing=() triangle=
    for package in $(cd "$here/packages" && cat "${@/%/.txt}"); do
        dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null | grep -qx installed && continue
        if [ "$package" = libtriangle-dev ]; then triangle=$package; else missing+=("$package"); fi
    done
    [ "${#missing[@]}$triangle" = 0 ] && return
    echo Installing "${missing[@]}" $triangle
    as_root apt-get update -qq || true # one broken source among many hides nothing that is needed here
    [ ${#missing[@]} = 0 ] || install_packages "${missing[@]}"
    [ -z "$triangle" ] || install_triangle
}

# On a terminal, one line that tells how far the build is. Everywhere, what stays and is not what was built (renew.sh).
show_progress() {
    local line clear=
    [ ! -t 2 ] || clear=$'\r\033[K'
    while IFS= read -r line; do
        if [[ $line == *" was changed here and stays. "* ]]; then
            printf '%s%s\n' "$clear" "$line" >&2
        elif [[ $clear && $line =~ ^\[([0-9]+)/([0-9]+)\] ]]; then
            printf '%sBuilding: step %s of %s' "$clear" "${BASH_REMATCH[1]}" "${BASH_REMATCH[2]}" >&2
        fi
    done
    printf '%s' "$clear" >&2
}

# Configures a preset once and builds it; prints the build only when it fails or has something to say.
build() {
    local preset=$1 log=build/$1.log
    shift
    mkdir -p build
    if ! { [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset"; } >"$log" 2>&1 ||
        ! cmake --build --preset "$preset" "$@" 2>&1 | tee -a "$log" | show_progress; then
        grep -vE '^\[[0-9]+/[0-9]+\] ' "$log" >&2 || true # what went well is nobody's concern
        return 1
    fi
}
