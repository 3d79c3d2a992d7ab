-- Links to a member's accounts on other sites, shown on the profile. One per site.

create table public.profile_links (
  user_id uuid not null references public.profiles (id) on delete cascade,
  provider text not null check (provider in ('instagram', 'youtube', 'threads', 'facebook', 'x')),
  handle text not null,
  url text not null,
  primary key (user_id, provider)
);
select private.protect_table('public.profile_links');
grant select on public.profile_links to authenticated;
create policy members_select on public.profile_links for select to authenticated using (true);

-- Members who can't change their links any more. Stored links are still shown, until a moderator
-- deletes them.
create table private.profile_link_locks (
  user_id uuid primary key references public.profiles (id) on delete cascade,
  created_at timestamptz not null default now()
);

-- The URL of a profile page, or null if the handle is not valid for the site. The app only opens
-- URLs of exactly this form, so it must use the same hosts.
create function private.profile_link_url(p_provider text, p_handle text) returns text
language sql immutable set search_path = '' as $$
  select case
    when p_handle like '%..%' then null
    when p_provider = 'instagram' and p_handle ~ '^[A-Za-z0-9_]([A-Za-z0-9_.]{0,28}[A-Za-z0-9_])?$'
      then 'https://www.instagram.com/' || p_handle || '/'
    when p_provider = 'threads' and p_handle ~ '^[A-Za-z0-9_]([A-Za-z0-9_.]{0,28}[A-Za-z0-9_])?$'
      then 'https://www.threads.com/@' || p_handle
    when p_provider = 'youtube' and p_handle ~ '^UC[A-Za-z0-9_-]{22}$'
      then 'https://www.youtube.com/channel/' || p_handle
    when p_provider = 'youtube' and p_handle ~ '^[A-Za-z0-9_][A-Za-z0-9_.-]{2,29}$'
      then 'https://www.youtube.com/@' || p_handle
    when p_provider = 'facebook' and p_handle ~ '^[A-Za-z0-9][A-Za-z0-9.]{3,48}[A-Za-z0-9]$'
      then 'https://www.facebook.com/' || p_handle
    when p_provider = 'x' and p_handle ~ '^[A-Za-z0-9_]{1,15}$'
      then 'https://x.com/' || p_handle
  end
$$;

-- Replaces the caller's links with `[{provider, handle}]` and returns the stored ones.
create function public.set_profile_links(p_links jsonb)
returns table (provider text, handle text, url text)
language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  v_count constant integer :=
    case when jsonb_typeof(p_links) = 'array' then jsonb_array_length(p_links) end;
begin
  perform private.assert_can_write('links');
  if exists (select from private.profile_link_locks where user_id = auth.uid()) then
    raise exception '外部連結功能已被停用';
  elsif v_count > 5 then
    raise exception '外部連結最多 5 個';
  elsif v_count is distinct from (
    select count(distinct link ->> 'provider') filter (
      where private.profile_link_url(link ->> 'provider', link ->> 'handle') is not null
    ) from jsonb_array_elements(case when v_count is null then '[]' else p_links end) as link
  ) then
    raise exception '外部連結格式不正確';
  end if;
  delete from public.profile_links where user_id = auth.uid();
  return query
  insert into public.profile_links (user_id, provider, handle, url)
  select auth.uid(), link ->> 'provider', link ->> 'handle',
    private.profile_link_url(link ->> 'provider', link ->> 'handle')
  from jsonb_array_elements(p_links) as link
  returning provider, handle, url;
end
$$;
grant execute on function public.set_profile_links(jsonb) to authenticated;
