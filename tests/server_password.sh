#!/usr/bin/env bash
# A server in another room: it is asked with a password, over a line that only it can read, and it has to prove who it is.
set -u
here=$(dirname "$(readlink -f "$0")")
command -v openssl >/dev/null || { echo "Not tested: passwords of servers (apt-get install openssl)"; exit 77; }
folder=$KAV_ON_SERVER/.. port=$((20000 + $$ % 20000))
certificate() { openssl req -x509 -newkey rsa:2048 -nodes -days 2 -subj "/CN=$2" -addext "subjectAltName=DNS:$2" -keyout "$1.key" -out "$1.crt" 2>/dev/null; }
certificate "$folder/server" localhost
certificate "$folder/other" localhost
cp "$folder/server.key" "$folder/server.crt" "$KAV_ON_SERVER/data/"
chown --reference="$KAV_ON_SERVER/data" "$KAV_ON_SERVER"/data/server.*
chmod 600 "$KAV_ON_SERVER/data/server.key"
psql -q "host=$KAV_ON_SERVER user=books dbname=postgres" -c "alter role books password 'hunter2'"
{ echo "local all all trust"; echo "hostssl all all samehost scram-sha-256"; } >"$KAV_ON_SERVER/data/pg_hba.conf"
export KAV_SERVER_OPTIONS="-c fsync=off -c ssl=on -c listen_addresses=localhost -c port=$port"
"$here/own_server.sh" "$KAV_ON_SERVER" restart || exit 1
printf '[server]\naddress = postgresql://books@localhost:%s\n' "$port" >"$KAV_SETTINGS"
secrets=$folder/secrets.ini company=$folder/BOOKS.APL
failed=0
expect() { # what it says, command...
    local part=$1 said; shift
    said=$("$@" 2>&1)
    case $said in *"$part"*) ;; *) echo "expected: $part"; echo "said: $said"; failed=1 ;; esac
    case $said in *hunter2*) echo "the password is told: $said"; failed=1 ;; esac
}
# of its own: the companies of the other tests may not be made yet
mkdir "$folder/made"
env -u KAV_SETTINGS "$KAV_BUILD/builder" "$folder/made" library standard >/dev/null || exit 1
cp "$folder/made/STANDARD.APL" "$company"
copy() { "$KAV_BUILD/copybooks" "$company" server:books; }
expect "no password" copy
printf '[server]\nPASSWORD = wrong\n' >"$secrets"
expect "authentication failed" copy
printf '[server]\nPASSWORD = hunter2\n' >"$secrets"
cp "$folder/server.crt" "$folder/kept.crt"
cp "$folder/other.crt" "$folder/server.crt"
expect "certificate verify failed" copy
rm "$folder/server.crt"
expect "certificate" copy
cp "$folder/kept.crt" "$folder/server.crt"
expect "was copied" copy
# a backup of the company's own name can be put back more than once
mkdir "$folder/kept"
printf '\n[databases]\n1 = Z:%s\n' "$company" >>"$KAV_SETTINGS"
expect "was copied" "$KAV_BUILD/copybooks" server:books "$folder/kept/BOOKS.APL"
for _ in 1 2; do expect "was copied" "$KAV_BUILD/copybooks" --replace "$folder/kept/BOOKS.APL" server:books; done
! grep -q hunter2 "$secrets" || { echo "the password stands in clear in $secrets"; failed=1; }
[ "$(stat -c %a "$secrets")" = 600 ] || { echo "others may read $secrets"; failed=1; }
exit $failed
