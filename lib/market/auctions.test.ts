import {
  auctionPollState,
  auctionResultLabel,
  formatAuctionCountdown,
  isAuctionLive,
  minNextBid,
  resolveBidAmount,
} from '@/lib/market/auctions'
import { bidStanding, highestBids, type OwnBid } from '@/lib/market/bids'

const NOW = Date.parse('2026-03-07T12:00:00Z')
const inMs = (ms: number) => new Date(NOW + ms).toISOString()
const HOUR = 3_600_000

test('the first bid may equal the starting price, every later one has to raise', () => {
  const auction = { start_price: 500, min_increment: 50 }
  expect(minNextBid({ ...auction, current_price: null })).toBe(500)
  expect(minNextBid({ ...auction, current_price: 500 })).toBe(550)
})

test.each([
  ['', 550],
  ['  ', 550],
  [' 600 ', 600],
  ['600.5', 601],
  ['-5', -5],
  ['abc', null],
])('a typed bid of "%s" means %s', (text, amount) => {
  expect(resolveBidAmount(text, 550)).toBe(amount)
})

test.each([
  ['open', 1, { phase: 'live', poll: true, intervalMs: 30_000 }],
  ['open', 0, { phase: 'settling', poll: true, intervalMs: 60_000 }],
  ['open', -1, { phase: 'settling', poll: true, intervalMs: 60_000 }],
  ['ended', -1, { phase: 'ended', poll: false }],
  ['cancelled', 1, { phase: 'other', poll: false }],
])('phase and polling of an auction that is %s, %s ms before its end', (status, left, plan) => {
  const auction = { status, ends_at: inMs(left) }
  expect(auctionPollState(auction, NOW)).toMatchObject(plan)
  expect(isAuctionLive(auction, NOW)).toBe(plan.phase === 'live')
})

test.each([
  [0, '已結標'],
  [999, '0 秒後結標'],
  [59 * 60_000 + 59_999, '59 分鐘後結標'],
  [24 * HOUR - 1, '23 小時後結標'],
  [24 * HOUR, '1 天後結標'],
  [36 * HOUR, '1 天後結標'],
])('%s ms before its end, an auction says "%s"', (left, text) => {
  expect(formatAuctionCountdown(inMs(left), NOW)).toBe(text)
})

test('only a won auction has a result', () => {
  const result = (status: string, leader_id: string | null, uid?: string) =>
    auctionResultLabel({ status, leader_id }, uid)
  expect(result('ended', 'mika', 'mika')).not.toBe(result('ended', 'mika', 'pei'))
  expect(result('ended', 'mika', 'pei')).toBe(result('ended', 'mika'))
  expect([result('ended', null, 'pei'), result('open', 'pei', 'pei')]).toEqual([null, null])
})

test.each([
  ['open', 1, 'pei', 'leading'],
  ['open', 1, 'mika', 'outbid'],
  ['open', -1, 'pei', 'won'],
  ['ended', -1, 'mika', 'lost'],
  ['cancelled', 1, 'pei', 'cancelled'],
])('in an auction that is %s (%s ms left) and led by %s, a bidder is %s', (...auction) => {
  const [status, left, leader_id, standing] = auction
  expect(bidStanding({ status, ends_at: inMs(left), leader_id }, 'pei', NOW)).toBe(standing)
})

test("a member's bids are reduced to the highest one in each readable auction", () => {
  const bid = (auction_id: string, amount: number, auctions: object | null = {}) =>
    ({ auction_id, amount, auctions }) as OwnBid
  const bids = [bid('a', 500), bid('gone', 460, null), bid('b', 450), bid('a', 400), bid('a', 300)]
  expect(highestBids(bids)).toEqual([bids[0], bids[2]])
})
