#!/bin/sh
# Compiles through ccache. The checksum beside a precompiled header is made from the headers in it, so that other
# checkouts with the same headers find what this one has compiled, also when another header has changed. The
# precompiled header itself is made by each checkout: it knows its headers by their place and time.
root=${0%/cmake/compile.sh}
listed=
for word in "$@"; do
    [ "$listed" != next ] || listed=$word
    [ "$word" != -MF ] || listed=next
done
for word in "$@"; do
    case $word in
        *.gch)
            "$@" || exit
            (tr -s ' \\' '\n\n' <"$listed" | grep "^$root/include/" | xargs cat; echo "$@" | sed "s#$root##g") |
                sha256sum > "$word.sum"
            exit ;;
    esac
done
cache=${CCACHE_DIR:-${XDG_CACHE_HOME:-$HOME/.cache}/ccache}
mkdir -p "$cache/tmp" 2>/dev/null && [ -w "$cache" ] || exec "$@"  # a home that nobody may write to
CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime CCACHE_PCH_EXTSUM=true \
    CCACHE_BASEDIR=$root CCACHE_NOHASHDIR=true exec ccache "$@"
