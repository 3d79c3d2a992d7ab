/*
 * Fills the account side of the demo data inside one `tx`: logins, a second factor, profiles,
 * consents, links, follows and bells. Logins come first, because the later rows carry the same
 * ids, which `idOfMember` derives from the name. Avatars go through the shared `album`, which only
 * collects them here and writes them when its own `store` runs.
 */
import { createUser } from '../../dev/backend/auth/users'
import type { Queries } from '../../dev/backend/database'

import type { Album } from './album'
import { idOfMember } from './members'
import { HOUSE_ACCOUNTS, NEWCOMER, PEOPLE, QUIET_PEOPLE, SECOND_FACTOR } from './people'
import { randomFrom } from './random'
import { daysAgo, hoursAgo, idOf, insertRows } from './rows'

const TERMS = '2026-10-30'

export async function seedAccounts(tx: Queries, album: Album): Promise<void> {
  // The newcomer is left out of this list on purpose: the loop below adds a login for that name,
  // but the later steps create no profile or consent for it.
  const everybody = [...HOUSE_ACCOUNTS, ...PEOPLE, ...QUIET_PEOPLE]
  for (const { name, memberForDays } of [...everybody, { name: NEWCOMER, memberForDays: 0 }]) {
    const id = idOfMember(name)
    await createUser(tx, { id, email: `${name}@tandrelix.example`, confirmed: true })
    // An account of 0 days was created just now, so its last sign-in is also now. Five hours ago
    // would lie before its creation.
    await tx.query(
      'update auth.users set created_at = $2, email_confirmed_at = $2, last_sign_in_at = $3 where id = $1',
      [id, daysAgo(memberForDays), hoursAgo(memberForDays ? 5 : 0)],
    )
  }
  await tx.query(
    `insert into auth.mfa_factors
       (id, user_id, friendly_name, factor_type, status, secret, created_at, updated_at)
     values ($1, $2, 'Phone', 'totp', 'verified', $3, $4, $4)`,
    [
      idOf('factor', SECOND_FACTOR.name),
      idOfMember(SECOND_FACTOR.name),
      SECOND_FACTOR.secret,
      daysAgo(90),
    ],
  )

  // An avatar of null means no picture, a missing one falls back to `portrait-` plus the name, and
  // a string names another photo. The `Math.min` calls keep dates from preceding the membership: a
  // member of 200 days agreed to the terms 50 days ago, one of 10 days on the day of joining.
  await insertRows(
    tx,
    'public.profiles',
    everybody.map((person) => ({
      id: idOfMember(person.name),
      username: person.name,
      avatar_url:
        person.avatar === null
          ? null
          : album.add('avatars', person.name, person.avatar ?? `portrait-${person.name}`).path,
      display_name: person.displayName,
      bio: person.bio ?? null,
      city: person.city ?? null,
      main_categories: person.categories,
      rating_count: 0,
      active_title_code: person.title ?? null,
      founding_host: person.name === 'dora',
      created_at: daysAgo(person.memberForDays),
      updated_at: daysAgo(Math.min(person.memberForDays, 3)),
      birth_year: person.birthYear,
      tos_version: TERMS,
      tos_agreed_at: daysAgo(Math.min(person.memberForDays, 50)),
      trade_frozen: false,
      manual_frozen: false,
      is_banned: false,
    })),
  )
  // Version and date repeat those in the profile, so change both places together.
  await insertRows(
    tx,
    'private.consent_records',
    everybody.map((person) => ({
      user_id: idOfMember(person.name),
      kind: 'terms',
      version: TERMS,
      granted: true,
      adult_confirmed: true,
      created_at: daysAgo(Math.min(person.memberForDays, 50)),
    })),
  )
  await tx.query(
    `insert into public.profile_links (user_id, provider, handle, url)
     select user_id, provider, handle, private.profile_link_url(provider, handle)
     from jsonb_to_recordset($1::text::jsonb) as link (user_id uuid, provider text, handle text)`,
    [
      JSON.stringify(
        PEOPLE.flatMap(({ name, links = {} }) =>
          Object.entries(links).map(([provider, handle]) => ({
            user_id: idOfMember(name),
            provider,
            handle,
          })),
        ),
      ),
    ],
  )
  await seedFollows(tx)
}

/**
 * Nearly everybody follows mika and the news account. The others have more followers the longer
 * they have been members.
 */
async function seedFollows(tx: Queries) {
  const random = randomFrom('follows')
  const follows = PEOPLE.flatMap((follower) =>
    [...PEOPLE, ...HOUSE_ACCOUNTS].flatMap((followee) => {
      const shared = followee.categories.some((code) => follower.categories.includes(code))
      // A followee of 500 days gets 0.25 + 0.2 = 0.45, or 0.75 if the two share a category.
      const chance =
        followee.name === 'mika' || followee.name === 'tandrelix_news'
          ? 0.93
          : 0.25 + followee.memberForDays / 2500 + (shared ? 0.3 : 0)
      if (follower === followee || random() > chance) return []
      // A follow can't be older than the younger account. The exponent shifts dates towards today:
      // with 400 common days, a draw of 0.25 gives 0.125, so 50 days ago.
      const together = Math.min(follower.memberForDays, followee.memberForDays)
      return {
        follower_id: idOfMember(follower.name),
        followee_id: idOfMember(followee.name),
        created_at: daysAgo(together * random() ** 1.5),
      }
    }),
  )
  await insertRows(tx, 'public.follows', follows)
  await insertRows(
    tx,
    'public.subscriptions',
    [
      ['profile', idOfMember('haru')],
      ['profile', idOfMember('akira')],
      ['category', 'nendoroid'],
    ].map(([target_type, target_id], i) => ({
      id: idOf('bell', i),
      subscriber_id: idOfMember('mika'),
      target_type,
      target_id,
      created_at: daysAgo(30 + i),
    })),
  )
}
