import { useMutation } from '@tanstack/react-query'
import { useTranslation } from 'react-i18next'

import { isBlocked, openDm, sendCard } from '@/lib/chat/directMessages'
import { showFailure } from '@/lib/core/alerts'
import { UnknownOutcomeError } from '@/lib/core/backend/writes'
import { useReplaceScreen } from '@/lib/core/screens/replaceScreen'
import { requireMember, useGuestMode } from '@/lib/core/session/session'
import { UserFacingError } from '@/lib/core/texts/errors'
import { ntd } from '@/lib/core/texts/money'
import { hasWinner, type AuctionRecord } from '@/lib/market/auctions'

/** The other party of a won auction: its winner or its seller. Null for everybody else. */
export function counterpartyOf(auction: AuctionRecord, uid: string | undefined): string | null {
  if (!uid || !hasWinner(auction)) return null
  if (auction.seller_id === uid) return auction.leader_id
  return auction.leader_id === uid ? auction.seller_id : null
}

/** The first chat message after an auction: always in Chinese, whatever the app's language. */
function firstWords({ title, current_price, seller_id }: AuctionRecord, uid: string): string {
  const price = ntd(current_price ?? 0)
  return seller_id === uid
    ? `你在「${title}」得標了（${price}），我們來聊聊交易細節吧！`
    : `我在「${title}」得標了（${price}），想跟你確認交易細節！`
}

/** Opens the chat with the other party, with the auction as a card, in place of this screen. */
export function useAuctionChat(auction: AuctionRecord) {
  const { t } = useTranslation('auction')
  const { memberUid } = useGuestMode()
  const replaceScreen = useReplaceScreen()
  return useMutation({
    mutationFn: async (counterparty: string) => {
      const uid = requireMember(memberUid)
      const id = await openDm(counterparty)
      const card = { body: firstWords(auction, uid), auction_id: auction.id }
      await sendCard(id, uid, card, { once: true }).catch((cause: unknown) => {
        if (cause instanceof UnknownOutcomeError) throw cause
        throw new UserFacingError(t('detail.contact.dmNotSent'), { cause })
      })
      return id
    },
    onSuccess: (id) => replaceScreen('messages/[id]', { id }),
    onError: (error) =>
      showFailure(t('detail.contact.failedTitle'), error, [[isBlocked, t('blocked')]]),
  })
}
