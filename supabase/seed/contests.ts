import type { Queries } from '../../dev/backend/database'

import type { Album } from './album'
import { idOfMember } from './members'
import { PEOPLE } from './people'
import { POSTS } from './posts'
import { hoursAgo } from './rows'

/** The contests that get a cover. `fitting` matches the names of the photos that fit the theme. */
const LOOKS: { number: number; cover: string; fitting?: RegExp }[] = [
  { number: 2, cover: 'mecha-navy-night' },
  { number: 7, cover: 'girl-azure-waves', fitting: /-(shore|beach|dunes)$/ },
  { number: 4, cover: 'girl-azure-daylight', fitting: /-(window|daylight)$/ },
  { number: 6, cover: 'mecha-gold-city', fitting: /-(city|night)$/ },
  { number: 5, cover: 'kaiju-olive-city' },
  { number: 9, cover: 'girl-mint-meadow' },
  { number: 10, cover: 'knight-crimson-snow' },
]

/** Contests in every phase, with entries of many members, mika among them. */
export async function seedContests(tx: Queries, album: Album): Promise<void> {
  await tx.query('select private.contest_seed($1)', [idOfMember('mika')])
  for (const { number, cover, fitting } of LOOKS) {
    const contest = `c0000000-0000-4000-8000-${String(number).padStart(12, '0')}`
    const { path, width, height } = album.add('contest-images', 'tandrelix', cover)
    await tx.query(
      `update private.contests set cover_path = $2, cover_width = $3, cover_height = $4 where id = $1`,
      [contest, path, width, height],
    )
    if (fitting) await enterFittingPosts(tx, contest, fitting)
  }
  await tx.query(
    `update private.contest_cases set
       opened_at = $1, clock_started_at = $1, appeal_email = 'appeals@tandrelix.example'
     where case_status = 'open'`,
    [hoursAgo(20)],
  )
}

/**
 * Enters one fitting post of each member, or puts it into the entry that the member has already.
 * Mika gets no new entries.
 */
async function enterFittingPosts(tx: Queries, contest: string, fitting: RegExp) {
  for (const { name } of PEOPLE) {
    const posts = POSTS.filter(
      ({ author, photo, isSensitive, isProfileOnly }) =>
        author === name && fitting.test(photo) && !isSensitive && !isProfileOnly,
    )
    await tx.query(
      `with post as (
         select id, author_id from public.posts
         where id = any ($2::uuid[]) and not private.post_competes(id)
         order by array_position($2::uuid[], id) limit 1
       ), changed as (
         update private.contest_entries e set post_id = post.id from post
         where e.contest_id = $1 and e.user_id = post.author_id
         returning e.id
       )
       insert into private.contest_entries (contest_id, post_id, user_id)
       select $1, id, author_id from post
       where author_id <> $3 and not exists (select from changed)`,
      [contest, posts.map(({ id }) => id), idOfMember('mika')],
    )
  }
}
