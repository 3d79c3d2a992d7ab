import { useQuery } from '@tanstack/react-query'

import type { Tables } from '@/lib/core/backend/database.types'
import { supabase } from '@/lib/core/backend/supabase'
import { requireMember, useGuestMode } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { ntd } from '@/lib/core/texts/money'
import { saleRevisionsKey } from '@/lib/post/postSale'

/** One change of a sale, with the old and the new value of each changed field. */
export interface RevisionRecord extends Pick<
  Tables<'post_sale_revisions'>,
  'id' | 'editor_id' | 'created_at'
> {
  changes: Record<string, { before: unknown; after: unknown }>
}

async function fetchSaleRevisions(postId: string): Promise<RevisionRecord[]> {
  const { data } = await supabase
    .from('post_sale_revisions')
    .select('id, post_id, editor_id, changes, created_at')
    .eq('post_id', postId)
    .order('created_at', { ascending: false })
    .throwOnError()
  return data as unknown as RevisionRecord[]
}

/** The sale history of a post, the latest change first. Only for members, while it is for sale. */
export function usePostSaleInfo(postId: string, forSale: boolean) {
  const { memberUid } = useGuestMode()
  const { data } = useQuery({
    queryKey: saleRevisionsKey(postId),
    queryFn: () => {
      requireMember(memberUid)
      return fetchSaleRevisions(postId)
    },
    enabled: !!memberUid && forSale,
  })
  return memberUid && forSale ? data : undefined
}

type SaleField = 'for_sale' | 'sale_price' | 'sale_negotiable'

const isSaleField = (name: string): name is SaleField =>
  name === 'for_sale' || name === 'sale_price' || name === 'sale_negotiable'

/** The label of a sale field. An unknown field is shown by its own name. */
export const saleFieldLabel = (name: string): string =>
  isSaleField(name) ? i18n.t(`format:saleField.${name}`) : name

export function fmtSaleValue(name: string, value: unknown): string {
  switch (name) {
    case 'for_sale':
      return i18n.t(value ? 'format:saleValue.forSale' : 'format:saleValue.notForSale')
    case 'sale_negotiable':
      return i18n.t(value ? 'format:saleValue.canNegotiate' : 'format:saleValue.noNegotiate')
    case 'sale_price':
      return typeof value === 'number' ? ntd(value) : i18n.t('format:saleValue.negotiable')
    default:
      return String(value)
  }
}
