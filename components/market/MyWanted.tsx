import { useTranslation } from 'react-i18next'
import { Text } from 'react-native'

import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { Page } from '@/components/core/Page'
import { RowButtons, TradeRow } from '@/components/market/TradeRow'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { tapOnce } from '@/lib/core/screens/tapOnce'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { canSelfRestore, moderatedNotice } from '@/lib/market/moderation'
import {
  useDeleteWanted,
  useOwnWanted,
  useWantedStatus,
  WANTED_STATUSES,
  wantedStatusLabel,
  type OwnWanted,
} from '@/lib/market/wanted'

/** The screen of the member's own wanted posts, open or not. */
export function MyWanted() {
  const { t } = useTranslation('wanted')
  const push = useGuardedPush()
  const statusName = useLiveText(wantedStatusLabel)
  const notice = useLiveText(moderatedNotice)
  const { mutate: changeStatus, isPending: isChanging } = useWantedStatus()
  const { confirmDelete, isDeleting } = useDeleteWanted()
  const own = useOwnWanted()

  const renderRow = (post: OwnWanted) => (
    <TradeRow
      bucket="wanted-images"
      path={post.image_path}
      title={post.title}
      titleLines={2}
      onPress={() => push({ pathname: '/wanted/[id]', params: { id: post.id } })}
      footer={
        <RowButtons>
          {canSelfRestore(post) &&
            WANTED_STATUSES.filter((status) => status !== post.status).map((status) => (
              <Button
                key={status}
                size="sm"
                variant="secondary"
                label={t('mine.changeTo', { status: statusName(status) })}
                disabled={isChanging}
                onPress={() => tapOnce(() => changeStatus({ id: post.id, status }))}
              />
            ))}
          <Button
            size="sm"
            variant="dangerGhost"
            label={t('mine.delete')}
            disabled={isDeleting}
            onPress={() => confirmDelete(post)}
            className="ml-auto"
          />
        </RowButtons>
      }
    >
      {!!post.catalog_items?.name && (
        <Text numberOfLines={1} className="text-sm text-muted">
          {t('catalogLine', { name: post.catalog_items.name })}
        </Text>
      )}
      <Text className="text-sm text-muted">
        {post.budget !== null && t('mine.budgetDot', { amount: ntd(post.budget) })}
        {t('mine.statusLine', { status: statusName(post.status) })}
      </Text>
      {!canSelfRestore(post) && <Text className="text-sm text-danger">{notice()}</Text>}
    </TradeRow>
  )
  return (
    <Page noScroll title={t('mine.title')}>
      <PagedList
        {...own}
        renderItem={({ item }) => renderRow(item)}
        empty={<EmptyState title={t('mine.emptyTitle')} hint={t('mine.emptyHint')} />}
        failed={{
          title: t('loadFailed'),
          hint: t(own.query.isFetching ? 'mine.retrying' : 'mine.retryHint'),
        }}
        retryMore={t('mine.loadMoreFailed')}
      />
    </Page>
  )
}
