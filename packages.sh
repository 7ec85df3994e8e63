# The Debian packages that the system is built from and tested with.
packages="g++ cmake ninja-build ccache pkg-config libsqlite3-dev libsdl2-dev libcairo2-dev libfreetype-dev
libfontconfig-dev libjpeg-dev libpng-dev libcrypt-dev libssl-dev libcurl4-openssl-dev libpq-dev
fonts-liberation curl libgtest-dev libbenchmark-dev libzxing-dev poppler-utils ${KAV_ALSO:-}"

install_packages() {
    local installed missing= sudo=
    if ! command -v dpkg-query >/dev/null; then
        command -v cmake >/dev/null && command -v ninja >/dev/null && return  # another system, made ready by hand
        echo "This is no Debian machine. Install what these packages hold:" $packages >&2
        exit 1
    fi
    # shellcheck disable=SC2086
    installed=" $(dpkg-query -W -f='${db:Status-Status}:${Package} ' $packages 2>/dev/null || true)"
    for package in $packages; do
        case $installed in *" installed:$package "*) ;; *) missing="$missing $package" ;; esac
    done
    [ -z "$missing" ] && return
    [ "$(id -u)" = 0 ] || sudo=sudo
    # shellcheck disable=SC2086
    if [ -n "$sudo" ] && ! command -v sudo >/dev/null ||
        ! { $sudo apt-get update || true  # one source that is gone keeps nothing back
            $sudo env DEBIAN_FRONTEND=noninteractive apt-get -o DPkg::Lock::Timeout=600 install -y --no-install-recommends $missing; }; then
        echo "These packages are missing and could not be installed:$missing" >&2
        exit 1
    fi
}

# What was built before the folder was moved or renamed looks for itself where it was.
forget_moved_build() { # build folder
    [ -f "$1/CMakeCache.txt" ] || return 0
    [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$1/CMakeCache.txt")" -ef . ] || rm -rf "$1"
}

need_own_folder() {
    local place
    for place in . build data; do
        [ ! -e "$place" ] || [ -w "$place" ] && continue
        echo "$(readlink -f "$place") is not yours to write to. Make a clone of your own, or let root give it to you." >&2
        exit 1
    done
}
