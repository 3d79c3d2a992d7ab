/*
 * Writes direct and group chats with their members, requests, invite codes and messages.
 * Conversations come first, then members, then lines, because writing the lines of a chat ends
 * with setting read marks on its member rows. Ids are derived from the group key or the pair of
 * names, so each step can compute them again instead of passing them on.
 */
import type { Queries } from '../../dev/backend/database'

import type { Album } from './album'
import { idOfListing, idOfWanted } from './market'
import { idOfMember } from './members'
import { postOf } from './posts'
import { daysAgo, hoursAgo, idOf, insertRows } from './rows'
import { DIRECT, GROUPS, type Chat } from './texts/chats'

export const idOfGroup = (key: string): string => idOf('group', key)
/**
 * The order of the names counts here: the same two people the other way round give a different id.
 */
export const idOfDirect = (pair: readonly string[]): string => idOf('direct chat', pair.join(' '))

export async function seedChats(tx: Queries, album: Album): Promise<void> {
  // The ids are sorted for `dm_key`, so a pair has one key whichever name comes first. A chat that
  // lasted 10 hours and has been quiet for 2 starts 12 hours ago, which is also the time of its
  // first message.
  await insertRows(
    tx,
    'public.conversations',
    DIRECT.map(({ with: pair, quietFor, lasted }) => ({
      id: idOfDirect(pair),
      type: 'dm',
      visibility: 'private',
      join_policy: 'approval',
      featured: false,
      dm_key: pair.map(idOfMember).sort().join(':'),
      member_count: 0,
      updated_at: hoursAgo(quietFor),
      created_at: hoursAgo(quietFor + lasted),
    })),
  )
  // The first name in `members` is the owner, and the group picture is filed under that member
  // too.
  await insertRows(
    tx,
    'public.conversations',
    GROUPS.map((group) => ({
      id: idOfGroup(group.key),
      type: 'group',
      name: group.name,
      owner_id: idOfMember(group.members[0]!),
      avatar_path: album.add('avatars', group.members[0]!, group.picture).path,
      visibility: group.isPublic ? 'public' : 'private',
      join_policy: group.isOpen ? 'open' : 'approval',
      description: group.description ?? null,
      featured: group.isFeatured ?? false,
      member_count: 0,
      updated_at: hoursAgo(group.quietFor),
      created_at: daysAgo(80),
    })),
  )
  await seedMembers(tx)
  for (const chat of DIRECT) await seedLines(tx, album, idOfDirect(chat.with), chat)
  for (const group of GROUPS) await seedLines(tx, album, idOfGroup(group.key), group)
  // Replaces the provisional times with that of the newest message. A conversation without
  // messages would get null here, so each chat needs at least one line.
  await tx.query(
    `update public.conversations c set updated_at = (
       select max(created_at) from public.chat_messages where conversation_id = c.id
     )`,
  )
}

async function seedMembers(tx: Queries) {
  // Direct chats pass no owner, so both sides become plain members. The first member joins 79 days
  // ago, a day after the group was created, and each further one a day later.
  const member = (conversation_id: string, name: string, i: number, owner?: string) => ({
    conversation_id,
    user_id: idOfMember(name),
    role: name === owner ? 'owner' : 'member',
    accepted_at: daysAgo(79 - i),
    joined_at: daysAgo(79 - i),
  })
  // Invited people get position 78, so their rows date from yesterday, and a null `accepted_at`
  // marks the invitation as unanswered.
  await insertRows(tx, 'public.conversation_members', [
    ...DIRECT.flatMap(({ with: pair }) => pair.map((name, i) => member(idOfDirect(pair), name, i))),
    ...GROUPS.flatMap(({ key, members, invited = [] }) => [
      ...members.map((name, i) => member(idOfGroup(key), name, i, members[0])),
      ...invited.map((name) => ({ ...member(idOfGroup(key), name, 78), accepted_at: null })),
    ]),
  ])
  await insertRows(
    tx,
    'public.conversation_join_requests',
    GROUPS.flatMap(({ key, asking = [] }) =>
      asking.map((name, i) => ({
        conversation_id: idOfGroup(key),
        user_id: idOfMember(name),
        status: 'pending',
        created_at: hoursAgo(7 + i * 9),
      })),
    ),
  )
  // A negative age lies in the future, so the codes expire in 7 days.
  await insertRows(
    tx,
    'public.conversation_invite_codes',
    GROUPS.flatMap(({ key, code }) =>
      code
        ? [{ conversation_id: idOfGroup(key), code, expires_at: daysAgo(-7), use_count: 2 }]
        : [],
    ),
  )
}

/** Inserts the messages one by one, because replies and pins need the ids of earlier ones. */
async function seedLines(tx: Queries, album: Album, conversation: string, chat: Chat) {
  const { lines, quietFor, lasted, unread = 0 } = chat
  const ids: string[] = []
  // With 5 lines, `lasted` 16 and `quietFor` 2, the messages are 18, 11, 6, 3 and 2 hours old. The
  // `Math.max` below avoids dividing by zero when a chat has a single line.
  for (const [i, [who, body, extras = {}]] of lines.entries()) {
    const photo = extras.photo ? album.add('chat-images', who, extras.photo) : null
    // The longer a chat goes on, the faster its messages follow each other.
    const at = hoursAgo(quietFor + lasted * (1 - i / Math.max(lines.length - 1, 1)) ** 2)
    // `answers` counts lines backwards, so 1 replies to the line just before. A recalled message
    // keeps its row but loses its text to a fixed notice.
    const { rows } = await tx.query<{ id: string }>(
      `insert into public.chat_messages (
         conversation_id, sender_id, body, reply_to_id, image_path, image_w, image_h, listing_id,
         post_id, wanted_id, recalled_at, edited_at, created_at
       ) values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, $11, $12, $13) returning id::text`,
      [
        conversation,
        idOfMember(who),
        extras.isRecalled ? '訊息已收回' : body,
        extras.answers ? ids[i - extras.answers] : null,
        photo?.path ?? null,
        photo?.width ?? null,
        photo?.height ?? null,
        extras.listing ? idOfListing(extras.listing) : null,
        extras.post ? postOf(...extras.post).id : null,
        extras.wanted ? idOfWanted(extras.wanted) : null,
        extras.isRecalled ? at : null,
        extras.isEdited ? at : null,
        at,
      ],
    )
    ids.push(rows[0]!.id)
    if (extras.isPinned) {
      await tx.query(
        `insert into public.conversation_pins (conversation_id, message_id, pinned_by, created_at)
         values ($1, $2, $3, $4)`,
        [conversation, ids[i], idOfMember(who), hoursAgo(quietFor)],
      )
    }
  }
  // Mika's mark stops before the unread lines: with 10 messages and 3 unread it points to the
  // seventh. The others who accepted have read up to the last one. `unread` must stay below the
  // number of lines, or `at` finds no id.
  await tx.query(
    `update public.conversation_members set last_read_id = (case user_id when $2 then $3 else $4 end)::bigint
     where conversation_id = $1 and accepted_at is not null`,
    [conversation, idOfMember('mika'), ids.at(-1 - unread), ids.at(-1)],
  )
}
