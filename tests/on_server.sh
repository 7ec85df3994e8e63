#!/usr/bin/env bash
# Runs a test on a server of its own: on_server.sh COMMAND... The command finds it named in its settings file.
set -u
here=$(dirname "$(readlink -f "$0")")
folder=$(mktemp -d /tmp/kavpg.XXXXXX)
chmod 755 "$folder"  # the server may run under another login
trap '"$here/own_server.sh" "$folder/s" end' EXIT
"$here/own_server.sh" "$folder/s" || { state=$?; rm -rf "$folder"; exit $state; }
cat >"$folder/kavren.ini" <<END
[drives]
C = .

[server]
address = postgresql://books@/postgres?host=$folder/s
END
export KAV_SETTINGS=$folder/kavren.ini KAV_ON_SERVER=$folder/s
"$@"
state=$?
"$here/own_server.sh" "$folder/s" end
trap - EXIT
rm -rf "$folder"
exit $state
