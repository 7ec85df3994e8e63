#!/bin/sh
# Compiles through ccache. The checksum beside a precompiled header is made from the headers in it, so that other
# checkouts with the same headers find what this one has compiled. The precompiled header itself is made by each
# checkout: it knows its headers by their place and time.
root=${0%/cmake/compile.sh}
for word in "$@"; do
    case $word in
        *.gch)
            "$@" || exit
            (cat "$root"/include/*.h; echo "$@" | sed "s#$root##g") | sha256sum > "$word.sum"
            exit ;;
    esac
done
CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime CCACHE_PCH_EXTSUM=true \
    CCACHE_BASEDIR=$root CCACHE_NOHASHDIR=true exec ccache "$@"
