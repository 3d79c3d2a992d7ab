import type { Backend } from '../../dev/backend/server'

import { seedAccounts } from './accounts'
import { Album } from './album'
import { dateBadges, seedShowcases } from './badges'
import { seedCabinet } from './cabinet'
import { seedCatalog } from './catalog'
import { seedChats } from './chats'
import { seedCollections } from './collections'
import { seedContests } from './contests'
import { seedGroupOrders } from './groupOrders'
import { seedMarket } from './market'
import { seedModeration } from './moderation'
import { dateNotifications, seedAnnouncements, seedTradeNotices } from './news'
import { seedPosts } from './posts'

/** Fills a development database with a community that was busy until just now. */
export async function seed({ db }: Pick<Backend, 'db'>): Promise<void> {
  await db.asOwner(async (tx) => {
    const album = new Album()
    await seedAccounts(tx, album)
    await seedCatalog(tx, album)
    await seedPosts(tx, album)
    await seedCollections(tx, album)
    await seedMarket(tx, album)
    await seedModeration(tx)
    await seedChats(tx, album)
    await seedGroupOrders(tx, album)
    await seedContests(tx, album)
    await seedAnnouncements(tx, album)
    await seedCabinet(tx)
    await album.store(tx)
  })
  await db.asOwner(async (tx) => {
    await tx.query('select public.run_due_work()')
    await dateBadges(tx)
    await seedShowcases(tx)
    await seedTradeNotices(tx)
    await dateNotifications(tx)
  })
}
