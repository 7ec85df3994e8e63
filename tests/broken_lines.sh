#!/usr/bin/env bash
# A trial of the books on a server while lines break all the time: on_server.sh broken_lines.sh PAUSE [restart] COMMAND...
# One session after the other is ended; with "restart" the whole server stops and starts again every few seconds.
set -u
pause=$1; shift
restart=; [ "$1" != restart ] || { restart=yes; shift; }
here=$(dirname "$(readlink -f "$0")")
"$@" & trial=$!
ended=0 began=$SECONDS
while kill -0 $trial 2>/dev/null; do
    sleep "$pause"
    if [ -n "$restart" ]; then
        "$here/own_server.sh" "$KAV_ON_SERVER" restart
        ended=$((ended + 1))
        continue
    fi
    one=$(psql -At "host=$KAV_ON_SERVER user=books dbname=postgres" -c "select count(pg_terminate_backend(pid)) from (
        select pid from pg_stat_activity where application_name like '% at %' order by random() limit 1) x" 2>/dev/null)
    ended=$((ended + ${one:-0}))
done
wait $trial; state=$?
echo "$ended times broken in $((SECONDS - began)) s"
exit $state
