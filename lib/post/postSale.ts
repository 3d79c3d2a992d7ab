import { useMutation } from '@tanstack/react-query'
import { Alert } from 'react-native'

import { UserFacingError, userMessage } from '@/lib/core/errors'
import { i18n } from '@/lib/core/i18n'
import { refreshQueries } from '@/lib/core/queryClient'
import { answerOf } from '@/lib/core/refusals'
import { requireMember, useGuestMode } from '@/lib/core/session'
import { supabase } from '@/lib/core/supabase'
import { postKey, postLists } from '@/lib/post/postCache'

/** What a post was offered for over time. */
export const saleRevisionsKey = (postId: string) => ['post-sale-revisions', postId]

export interface SaleForm {
  forSale: boolean
  /** Digits only; empty leaves the price open. */
  price: string
  negotiable: boolean
}

export const digitsOf = (text: string) => text.replace(/[^0-9]/g, '')

/** What the backend stores of a form: a post that is not for sale keeps neither price nor flag. */
function saleOf({ forSale, price, negotiable }: SaleForm) {
  if (!forSale) return { p_for_sale: false, p_price: null, p_negotiable: false }
  const amount = price.trim() ? Math.round(Number(price)) : null
  if (amount !== null && !(Number.isFinite(amount) && amount > 0)) {
    throw new UserFacingError(i18n.t('listing:postSale.priceInvalid'))
  }
  return { p_for_sale: true, p_price: amount, p_negotiable: negotiable }
}

/** Saves the sale of one of the member's own posts; a failure is shown. */
export function useSavePostSale(postId: string) {
  const { memberUid } = useGuestMode()
  return useMutation({
    mutationFn: async (form: SaleForm) => {
      requireMember(memberUid)
      const sale = { p_post: postId, ...saleOf(form) }
      await answerOf(() => supabase.rpc('set_post_sale', sale))
    },
    onSuccess: () => {
      void refreshQueries(postLists.feed(), postKey(postId), saleRevisionsKey(postId))
    },
    onError: (error) => Alert.alert(i18n.t('listing:postSale.failedTitle'), userMessage(error)),
  })
}
