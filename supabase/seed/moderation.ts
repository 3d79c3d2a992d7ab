/*
 * Plays through two moderation cases against members from the seed, and has to run after the
 * deals, as one case is about mika's chair. Steps that belong to a member go through actAs and the
 * database functions; plain updates then play the moderators and move the times into the past.
 */
import type { Queries } from '../../dev/backend/database'

import { idOfDeal } from './market'
import { actAs, idOfMember } from './members'
import { daysAgo, insertRows } from './rows'

const SWINDLER = 'lowprice88'
const ABSENT = 'leo_buys'

/**
 * One member whose trading is frozen and one who is banned, with the reports against them and their
 * appeals.
 */
export async function seedModeration(tx: Queries): Promise<void> {
  await insertRows(
    tx,
    'public.blocked_users',
    [SWINDLER, ABSENT].map((name, i) => ({
      blocker_id: idOfMember('mika'),
      blocked_id: idOfMember(name),
      created_at: daysAgo(9 - i),
    })),
  )

  await actAs(tx, 'mika', 'mark_abandonment($1, $2)', [
    idOfDeal({ listing: 'mika-chair', buyer: ABSENT }),
    '約好面交兩次都沒有出現，訊息已讀不回。',
  ])
  await tx.query(`update public.deal_abandonments set status = 'upheld', created_at = $1`, [
    daysAgo(8),
  ])
  // The function's answer isn't passed on by actAs, so the id for the appeal is read from the
  // table.
  const { rows } = await tx.query<{ id: string }>('select id from public.deal_abandonments')
  await actAs(tx, ABSENT, 'submit_appeal($1, $2, $3)', [
    'abandonment',
    rows[0]!.id,
    '那週手機壞掉，已經跟對方道歉，希望能再給一次機會。',
  ])

  await insertRows(
    tx,
    'public.reports',
    [
      ['mika', '詐騙疑慮', '要求先匯款到個人帳戶，照片是從別人的貼文抓的。'],
      ['rex', '詐騙疑慮', '匯了三百，沒有怪獸。'],
      ['kit', '垃圾訊息或廣告', null],
    ].map(([name, reason, detail], i) => ({
      reporter_id: idOfMember(name!),
      target_type: 'user',
      target_id: idOfMember(SWINDLER),
      reason,
      detail,
      status: 'resolved',
      created_at: daysAgo(10 - i * 0.3),
    })),
  )
  await tx.query('update public.profiles set is_banned = true where id = $1', [
    idOfMember(SWINDLER),
  ])
  const appeal = (reason: string) =>
    actAs(tx, SWINDLER, 'submit_appeal($1, null, $2)', ['ban', reason])
  await appeal('我什麼都沒做，請立刻恢復。')
  // Matches by member, so it must run before the second appeal is made, or that one would be
  // rejected too.
  await tx.query(
    `update public.appeals set status = 'rejected', resolve_note = $2 where user_id = $1`,
    [idOfMember(SWINDLER), '三位會員提供了匯款紀錄，處分維持。退款完成後可以再申訴一次。'],
  )
  await appeal('款項都退了，收據在附件信箱，麻煩再看一次。')

  // The rejected appeal moves back eight days and its decision six, while the open one moves back
  // one day. A null resolved_at stays null.
  await tx.query(
    `update public.appeals set
       created_at = created_at - case status when 'rejected' then 8 else 1 end * interval '1 day',
       resolved_at = resolved_at - interval '6 days'`,
  )
  // Nine days puts the ban between the last report, 9.4 days old, and the first appeal, eight days
  // old.
  await tx.query(
    `update public.profiles set banned_at = banned_at - interval '9 days' where banned_at is not null`,
  )
}
