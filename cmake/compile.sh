#!/bin/sh
# Compiles through ccache. The checksum beside a precompiled header is made from the headers in it, so that other
# checkouts with the same headers find what this one has compiled. The precompiled header itself is made by each
# checkout: it knows its headers by their place and time.
for word in "$@"; do
    case $word in
        *.gch)
            "$@" || exit
            (cat "$KAV_INCLUDE"/*.h; echo "$@" | sed "s#${KAV_INCLUDE%/include}##g") | sha256sum > "$word.sum"
            exit ;;
    esac
done
exec ccache "$@"
