# The Debian packages that the system is built from and tested with.
packages="g++ cmake ninja-build ccache pkg-config libsqlite3-dev libsdl2-dev libcairo2-dev libfreetype-dev
libfontconfig-dev libjpeg-dev libpng-dev libcrypt-dev fonts-liberation curl libgtest-dev libbenchmark-dev libzxing-dev"

install_packages() {
    local missing=
    for package in $packages; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing="$missing $package"
    done
    [ -z "$missing" ] && return
    local sudo=
    [ "$(id -u)" = 0 ] || sudo=sudo
    $sudo apt-get update
    DEBIAN_FRONTEND=noninteractive $sudo apt-get install -y --no-install-recommends $missing
}
