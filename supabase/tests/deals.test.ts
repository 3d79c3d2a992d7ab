/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

import { newMember, newMembersWithRestricted, outcome, type Member } from './members'
import { notices } from './notices'
import { FROZEN, SUSPENDED } from './refusals'
import { add, moderate, stored } from './rows'
import { OFFER } from './trades'

let backend: TestBackend
let seller: Member, buyer: Member
let blocked: Member, banned: Member, frozen: Member, unverified: Member
beforeAll(async () => {
  backend = await startBackend()
  ;({ seller, buyer, blocked, banned, frozen, unverified } = await newMembersWithRestricted(
    backend,
    'seller',
    'buyer',
  ))
}, START_TIMEOUT)
afterAll(() => backend.close())

const addListing = (values: object = {}) =>
  add(backend, 'listings', { seller_id: seller.id, ...OFFER, ...values })

describe('deals', () => {
  const inquire = (who: Member, listing: string, buyerId = who.id) =>
    outcome(who.client.from('deals').insert({ listing_id: listing, buyer_id: buyerId }))
  const step = (who: Member, deal: string, values: object) =>
    outcome(who.client.from('deals').update(values).eq('id', deal))
  const addDeal = (listing: string, values: object = {}, who = buyer) =>
    add(backend, 'deals', { listing_id: listing, buyer_id: who.id, ...values })

  test('begin with an inquiry about somebody else’s open listing', async () => {
    const listing = await addListing()
    const notAllowed = '42501 new row violates row-level security policy for table "deals"'
    expect(await inquire(buyer, listing)).toBe('ok')
    expect(await inquire(buyer, listing)).toMatch(/^23505 /)
    expect(await inquire(seller, listing)).toBe(notAllowed)
    expect(await inquire(buyer, crypto.randomUUID())).toBe(notAllowed)
    expect(await inquire(buyer, await addListing({ status: 'reserved' }))).toBe(notAllowed)
    expect(await inquire(buyer, await addListing({ seller_id: frozen.id }))).toBe(notAllowed)
    expect(await inquire(buyer, await addListing(), frozen.id)).toMatch(/^42501 /)
    expect(await inquire(blocked, listing)).toBe('P0001 blocked')
    expect(await inquire(banned, listing)).toBe(SUSPENDED)
    expect(await inquire(frozen, listing)).toBe(FROZEN)
    expect(await inquire(unverified, listing)).toMatch(/^42501 .*AAL2/)

    // The buyer must still get to the existing chat when the listing is not on the market any more.
    await moderate(backend, 'listings', listing, { status: 'withdrawn' })
    expect(await inquire(buyer, listing)).toMatch(/^23505 /)
    const seen = (who: Member) =>
      who.client.from('deals').select('status').eq('listing_id', listing)
    expect((await seen(seller)).data).toEqual([{ status: 'inquiry' }])
    expect((await seen(frozen)).data).toEqual([])
  })

  test('can start again after a cancellation', async () => {
    const listing = await addListing()
    await addDeal(listing, { status: 'cancelled' })
    expect(await inquire(buyer, listing)).toBe('ok')
    expect(await inquire(buyer, listing)).toMatch(/^23505 /)
    const closed = await addListing({ status: 'reserved' })
    await addDeal(closed, { status: 'cancelled' })
    expect(await inquire(buyer, closed)).toMatch(/^42501 /)
  })

  test('move step by step, each step by the side that may take it', async () => {
    const listing = await addListing()
    const deal = await addDeal(listing)
    const rival = await addDeal(listing, { status: 'agreed' }, frozen)
    expect(await step(buyer, deal, { status: 'agreed' })).toMatch(/^42501 /)
    expect(await step(seller, deal, { status: 'completed' })).toMatch(/^42501 /)
    expect(await step(seller, deal, { status: 'agreed', agreed_price: 450 })).toBe('ok')
    expect(await step(buyer, deal, { status: 'completed' })).toBe(
      'P0001 only the seller can complete a deal',
    )
    expect(await step(seller, deal, { status: 'completed', agreed_price: 1 })).toMatch(/^42501 /)

    // A deal can still be completed after its listing was marked as sold by hand.
    await seller.client.from('listings').update({ status: 'sold' }).eq('id', listing).throwOnError()
    expect(await step(seller, deal, { status: 'completed' })).toBe('ok')
    expect(await step(seller, rival, { status: 'completed' })).toMatch(
      /^23505 .*deals_one_completed_per_listing/,
    )
    expect(await step(buyer, deal, { status: 'cancelled' })).toBe('P0001 deal is finalized')
    expect(await step(frozen, rival, { status: 'cancelled' })).toBe('ok')
    expect(await step(frozen, rival, { status: 'inquiry' })).toMatch(/^42501 /)

    const heard = async (who: Member, id: string) =>
      (await notices(who, 'deal')).filter((notice) => notice.deal_id === id).map((n) => n.status)
    expect(await heard(buyer, deal)).toEqual(['agreed', 'completed'])
    expect(await heard(seller, deal)).toEqual(['inquiry'])
    expect(await heard(seller, rival)).toEqual(['cancelled'])
  })

  test('mark their listing as sold when they are completed', async () => {
    const listing = await addListing()
    const deal = await addDeal(listing, { status: 'agreed' })
    expect(await step(seller, deal, { status: 'completed' })).toBe('ok')
    expect((await stored(backend, 'listings', listing)).status).toBe('sold')
  })

  test('can be reported as abandoned, which freezes the offender once upheld', async () => {
    const offender = await newMember(backend)
    const listing = await addListing()
    const deal = await addDeal(listing, {}, offender)
    const report = (who: Member, p_reason: string) =>
      outcome(who.client.rpc('mark_abandonment', { p_deal_id: deal, p_reason }))
    expect(await report(seller, 'gone')).toBe('P0001 交易議定後才能標記棄單')
    await moderate(backend, 'deals', deal, { status: 'agreed' })
    expect(await report(buyer, 'gone')).toMatch(/^42501 /)
    expect(await report(seller, ' ')).toBe('P0001 請填寫原因')
    expect(await report(seller, ' gone ')).toBe('ok')
    expect(await report(seller, 'gone')).toMatch(/^23505 /)

    const flags = async () => (await offender.client.from('deal_abandonments').select('id')).data
    const isFrozen = async () => (await stored(backend, 'profiles', offender.id)).trade_frozen
    const { data: row } = await seller.client
      .from('deal_abandonments')
      .select('id, reason, status')
      .single()
    expect(row).toMatchObject({ reason: 'gone', status: 'pending' })
    expect([await flags(), await isFrozen()]).toEqual([[], false])
    await moderate(backend, 'deal_abandonments', row!.id, { status: 'upheld' })
    expect([await flags(), await isFrozen()]).toEqual([[{ id: row!.id }], true])
    expect((await stored(backend, 'profiles', offender.id)).trade_frozen_reason).toBeNull()
    await moderate(backend, 'deal_abandonments', row!.id, { status: 'dismissed' })
    expect(await isFrozen()).toBe(false)
  })

  test('are reviewed once by each side, when completed', async () => {
    const listing = await addListing({ custom_name: 'Reviewed' })
    const deal = await addDeal(listing, { status: 'agreed' })
    const review = (who: Member, about: Member, rating: number) =>
      outcome(
        who.client.from('reviews').insert({
          deal_id: deal,
          reviewer_id: who.id,
          reviewee_id: about.id,
          rating,
          body: null,
        }),
      )
    expect(await review(buyer, seller, 5)).toMatch(/^42501 /)
    await moderate(backend, 'deals', deal, { status: 'completed' })
    expect(await review(buyer, seller, 4)).toBe('ok')
    expect(await review(seller, buyer, 5)).toBe('ok')
    expect(await review(buyer, seller, 1)).toMatch(/^23505 /)
    expect(await review(frozen, seller, 1)).toMatch(/^42501 /)
    const { data } = await frozen.client
      .from('reviews')
      .select('item_label, reviewee_role, rating')
      .eq('deal_id', deal)
      .order('rating')
    expect(data).toEqual([
      { item_label: 'Reviewed', reviewee_role: 'seller', rating: 4 },
      { item_label: 'Reviewed', reviewee_role: 'buyer', rating: 5 },
    ])
    expect(await stored(backend, 'profiles', seller.id)).toMatchObject({
      rating_avg: 4,
      rating_count: 1,
    })

    // The listing of a reviewed deal can't be deleted.
    const remove = (id: string) => seller.client.from('listings').delete().eq('id', id).select('id')
    expect((await remove(listing)).data).toEqual([])
    expect((await remove(await addListing())).data).toHaveLength(1)
  })
})
