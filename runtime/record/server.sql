R"sql(
create table meta(name text primary key, value text);
create table record(address int8 primary key, file int2 not null, version int4 not null, image bytea, ledger bytea)
    with (fillfactor = 80);
create table filing(number int8 primary key, id int8 not null, addresses int8[] not null, at timestamptz default now());
create index on filing(id);
create sequence address increment 256 minvalue 4096;
create sequence filing_number;

-- Locks all of them, or none, and answers 0; otherwise which one somebody else has. Waits for that one as long as told,
-- without keeping any other meanwhile; the one waited for is kept while the others are tried again, else it would go
-- from waiter to waiter and nobody would get on.
create function take(wanted int8[], patience int4, all_or_none bool) returns int4 language plpgsql
    security definer set search_path = public, pg_temp as $$
declare
    ends timestamptz := clock_timestamp() + patience * interval '1 ms';
    waited_for int4 := 0;
    missing int4;
    rest int4;
begin
    loop
        missing := 0;
        for i in 1 .. coalesce(cardinality(wanted), 0) loop
            if i <> waited_for and not pg_try_advisory_lock(wanted[i]) then
                missing := i;
                exit;
            end if;
        end loop;
        if missing = 0 or not all_or_none then return missing; end if;
        for i in reverse missing - 1 .. 1 loop
            if i <> waited_for then perform pg_advisory_unlock(wanted[i]); end if;
        end loop;
        if waited_for > 0 then perform pg_advisory_unlock(wanted[waited_for]); end if;
        waited_for := 0;
        rest := extract(epoch from ends - clock_timestamp()) * 1000;
        if rest < 1 then return missing; end if;
        begin
            perform set_config('lock_timeout', rest::text, true);
            perform pg_advisory_lock(wanted[missing]);
            waited_for := missing;
        exception when lock_not_available or deadlock_detected then
            perform pg_advisory_unlock(wanted[missing]);  -- it may have been granted in the same moment
            return missing;
        end;
    end loop;
end $$;

create function free(held int8[]) returns void language sql as 'select pg_advisory_unlock(a) from unnest(held) a';

-- The only way to write. Whole or not at all; KV001 = somebody has changed one of the records meanwhile.
create function file(own int8, their_layout int4, emptied bool, locks int8[], addresses int8[], files int2[],
                     bases int4[], versions int4[], images bytea[], entries int8[], ledgers bytea[])
    returns int8 language plpgsql security definer set search_path = public, pg_temp as $$
declare
    added int4;
    changed int4;
    landed int8;
    old int8[] := '{}';
begin
    perform pg_advisory_lock(a) from unnest(locks) a;
    if their_layout <> (select value::int4 from meta where name = 'layout') then
        raise exception 'another layout' using errcode = 'KV002';
    end if;
    insert into record(address, file, version, image)
        select a, f, v, i from unnest(addresses, files, bases, versions, images) w(a, f, b, v, i) where b = 0
        on conflict(address) do update set file = excluded.file, version = excluded.version, image = excluded.image
            where record.image is null;
    get diagnostics added = row_count;
    update record r set version = v, image = i
        from unnest(addresses, bases, versions, images) w(a, b, v, i)
        where b > 0 and r.address = a and r.version = b and r.image is not null;
    get diagnostics changed = row_count;
    if added + changed <> coalesce(cardinality(addresses), 0) then
        raise exception 'changed meanwhile' using errcode = 'KV001';
    end if;
    if emptied then
        with gone as (update record set ledger = '' where ledger <> '' returning address)
            select coalesce(array_agg(address), '{}') into old from gone;
    end if;
    update record r set ledger = l from unnest(entries, ledgers) w(e, l) where r.address = e;
    perform pg_advisory_xact_lock(0);  -- ends when the filing can be seen, so numbers rise as filings become visible
    landed := nextval('filing_number');
    insert into filing values(landed, own, addresses || entries || old);
    return landed;
end $$;

-- Copies follow as far back as filings reach; one that is older is made anew.
create function tidy() returns void language sql security definer set search_path = public, pg_temp as $$
    delete from filing where at < now() - interval '30 days' and number < (select max(number) from filing);
    delete from record where image is null and address not in (select unnest(addresses) from filing);
$$;

create function set_password(hash text) returns void language sql security definer set search_path = public, pg_temp as
    $$ insert into meta values('password', hash) on conflict(name) do update set value = excluded.value $$;

grant select on all tables in schema public to public;
grant select, usage on sequence address to public;
)sql"
