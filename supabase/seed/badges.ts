import type { Queries } from '../../dev/backend/database'

import { actAs } from './members'

/** The badges that members chose for their profiles. */
const SHOWCASES = {
  mika: ['contest_001_rank_2', 'posts_10', 'fans_10', 'coll_5'],
  vincent: ['ten_1095', 'deals_1', 'likes_50', 'coll_5', 'early_adopter'],
  ahao: ['posts_1', 'likes_50'],
}

/** Lets members choose badges and titles for their profiles. */
export async function seedShowcases(tx: Queries): Promise<void> {
  for (const [name, codes] of Object.entries(SHOWCASES)) {
    await actAs(tx, name, 'reorder_badges($1)', [codes])
  }
  await actAs(tx, 'vincent', 'set_equipped_titles($1)', [['master_tenure', 'fan_other']])
}

/**
 * The backend awards all badges at the moment of seeding. This spreads their dates over the time
 * that each member has been here, and leaves one badge per member unseen, for the celebration.
 */
export async function dateBadges(tx: Queries): Promise<void> {
  await tx.query(`
    with earned as (
      select b.user_id, b.badge_code, m.created_at as joined,
        case g.measure when 'days' then g.goal when 'member' then 0 end as after_days,
        cume_dist() over (
          partition by b.user_id, coalesce(g.measure in ('days', 'member'), false)
          order by d.sort_weight
        ) as place
      from public.user_badges b
      join public.profiles m on m.id = b.user_id
      join public.badge_definitions d on d.code = b.badge_code
      left join private.badge_goals g on g.badge_code = b.badge_code
    )
    update public.user_badges b set
      earned_at = coalesce(
        joined + after_days * interval '1 day',
        joined + (now() - interval '3 hours' - joined) * (0.1 + 0.9 * place)
      ),
      seen = place < 1 or after_days is not null
    from earned e where e.user_id = b.user_id and e.badge_code = b.badge_code`)
}
