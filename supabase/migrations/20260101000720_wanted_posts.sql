-- Wanted posts: what members look for, with a budget.

create table public.wanted_posts (
  id uuid primary key default gen_random_uuid(),
  requester_id uuid not null references public.profiles (id) on delete cascade,
  catalog_item_id uuid references public.catalog_items (id) on delete set null,
  title text not null check (btrim(title) <> '' and char_length(title) <= 120),
  description text check (char_length(description) <= 2000),
  budget integer check (budget > 0),
  budget_negotiable boolean not null default false,
  condition text check (condition in ('new', 'used')),
  image_path text,
  trade_methods text[] not null check (private.are_payment_methods(trade_methods)),
  meetup_area text check (private.is_county(meetup_area)),
  status text not null default 'open' check (status in ('open', 'closed', 'fulfilled')),
  moderated_at timestamptz,
  edited_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (meetup_area is null or 'meetup' = any (trade_methods))
);
create index on public.wanted_posts (status, created_at desc, id desc);
create index on public.wanted_posts (requester_id, created_at desc, id desc);
create index on public.wanted_posts (catalog_item_id);

select private.protect_table('public.wanted_posts');
grant select, update (status), delete on public.wanted_posts to authenticated;
-- The app chooses the id, so that a post that is sent again after a lost response fails as a
-- duplicate.
grant insert (
  id, requester_id, catalog_item_id, title, description, budget, budget_negotiable, condition,
  image_path, trade_methods, meetup_area
) on public.wanted_posts to authenticated;

create policy read on public.wanted_posts for select to authenticated
  using (moderated_at is null or requester_id = (select auth.uid()));
create policy publish on public.wanted_posts for insert to authenticated
  with check (requester_id = (select auth.uid()));
create policy set_status on public.wanted_posts for update to authenticated
  using (requester_id = (select auth.uid()));
create policy remove on public.wanted_posts for delete to authenticated
  using (requester_id = (select auth.uid()));

create trigger touch_updated_at before update on public.wanted_posts
  for each row execute function private.touch_updated_at();
create trigger guard_moderation_flag before update of moderated_at on public.wanted_posts
  for each row execute function private.guard_moderation_flag();

-- Trigger: checks whether a member may publish a wanted post. Unlike an RLS policy, it gives each
-- refusal its own message.
create function private.check_new_wanted_post() returns trigger
language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' then
    perform private.assert_can_trade('wanted');
    perform private.assert_market_gate();
    perform private.assert_own_path(new.image_path);
  end if;
  return new;
end
$$;
create trigger check_new before insert on public.wanted_posts
  for each row execute function private.check_new_wanted_post();

-- Trigger: members can't change the status of a post that a moderator took down.
create function private.check_wanted_status() returns trigger
language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' and old.moderated_at is not null then
    raise exception '這則徵求已被管理員下架，無法自行恢復';
  end if;
  return new;
end
$$;
create trigger check_status before update of status on public.wanted_posts
  for each row execute function private.check_wanted_status();
create trigger refuse_banned before update of status on public.wanted_posts
  for each row when (new.status = 'open') execute function private.refuse_banned();
