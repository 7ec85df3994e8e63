#!/usr/bin/env bash
# A PostgreSQL server of one's own: own_server.sh FOLDER starts it, in a new folder or in the one that it left.
# "... end" stops and removes it, "... stop" lets it break down, "... restart" come back from that.
# It listens on a socket there and on no port. The folder's path has to be short: a socket's name ends at 107 bytes.
set -eu
folder=$1
bin=$(printf '%s\n' /usr/lib/postgresql/*/bin | sort -V | tail -n 1)
[ -x "$bin/initdb" ] || { echo "Not tested: companies on a server (apt-get install postgresql)"; exit 77; }
as_user=
if [ "$(id -u)" = 0 ]; then  # PostgreSQL refuses root
    as_user="setpriv --reuid=nobody --regid=nogroup --clear-groups env HOME=/"
fi
if [ "${2:-}" = end ]; then
    $as_user "$bin/pg_ctl" -m immediate -D "$folder/data" stop >/dev/null || true
    rm -rf "$folder"
    exit
fi
case ${2:-} in stop | restart) $as_user "$bin/pg_ctl" -m immediate -D "$folder/data" stop >/dev/null 2>&1 || true ;; esac
[ "${2:-}" != stop ] || exit 0
mkdir -p "$folder"
[ -z "$as_user" ] || chown nobody "$folder"
cd "$folder"
[ -d data ] || $as_user "$bin/initdb" --no-sync -A trust -U books -D "$folder/data" >"$folder/log" 2>&1 || { cat "$folder/log"; exit 1; }
options="-k $folder -c listen_addresses= -c max_connections=300 -c max_locks_per_transaction=1000 ${KAV_SERVER_OPTIONS:--c fsync=off}"
$as_user "$bin/pg_ctl" -w -D "$folder/data" -l "$folder/server.log" -o "$options" start >/dev/null
