import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { RetryLine } from '@/components/core/lists/ListFooter'
import { Page } from '@/components/core/Page'
import { pageStateOf } from '@/components/core/PageNotice'
import { ReportModal } from '@/components/core/ReportModal'
import { Tag } from '@/components/core/Tag'
import { SpecRows } from '@/components/market/SpecRows'
import { ShareButton, TradeActions, type TradeShare } from '@/components/market/TradeActions'
import { TradePhotos } from '@/components/market/TradePhotos'
import { TraderCard } from '@/components/market/TraderCard'
import { wantedShareUrl } from '@/lib/core/addresses'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useShownValue } from '@/lib/core/screens/shownValue'
import { useGuestMode } from '@/lib/core/session/session'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { countyLabel, paymentMethodLabel } from '@/lib/core/texts/options'
import {
  useWanted,
  useWantedAnswer,
  wantedStatusLabel,
  type WantedPostRecord,
} from '@/lib/market/wanted'

/** The screen of something that a member looks for. */
export function WantedDetail() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('wanted')
  const query = useWanted(id)
  if (query.data)
    return <Wanted post={query.data} isStale={query.isError} refetch={query.refetch} />
  return (
    <Page
      title={t('title')}
      state={pageStateOf(query, { title: t('loadFailed'), hint: t('detail.loadFailedHint') })}
    />
  )
}

interface WantedProps {
  post: WantedPostRecord
  /** Whether the last refetch has failed. */
  isStale: boolean
  refetch: () => Promise<unknown>
}

function Wanted({ post, isStale, refetch }: WantedProps) {
  const { id, title, requester_id: requesterId, profiles: requester } = post
  const { t } = useTranslation('wanted')
  const { memberUid } = useGuestMode()
  const [reported, setReported] = useState<'wanted' | 'user' | null>(null)
  const shownReport = useShownValue(reported)
  const isOwn = requesterId === memberUid
  const share = { text: t('shareText', { title }), link: wantedShareUrl(id) }
  const rating = requester?.rating_count
    ? t('detail.ratingLine', {
        rating: requester.rating_avg?.toFixed(1) ?? '-',
        count: requester.rating_count,
      })
    : t('detail.noRating')
  return (
    <Page
      title={t('title')}
      right={
        <TradeActions
          share={share}
          report={
            isOwn
              ? null
              : {
                  title: t('detail.menuTitle'),
                  actions: [
                    { text: t('detail.reportPost'), onPress: () => setReported('wanted') },
                    { text: t('detail.reportRequester'), onPress: () => setReported('user') },
                  ],
                }
          }
        />
      }
      bar={isOwn ? <OwnerBar share={share} /> : <AnswerBar post={post} />}
      onRefresh={refetch}
    >
      {isStale && <RetryLine text={t('loadFailed')} onPress={refetch} />}
      {!!post.image_path && (
        <TradePhotos photos={[{ storage_path: post.image_path }]} bucket="wanted-images" />
      )}
      <Head post={post} />
      <Terms post={post} />
      {!!post.description && (
        <Text selectable className="text-base leading-6 text-ink">
          {post.description}
        </Text>
      )}
      <TraderCard
        id={requesterId}
        profile={requester}
        subtitle={rating}
        action={t('detail.viewProfile')}
      />
      <Text className="text-xs leading-5 text-muted">{t('detail.notice')}</Text>
      <ReportModal
        visible={!!reported}
        targetType={shownReport ?? 'wanted'}
        targetId={shownReport === 'user' ? requesterId : id}
        onClose={() => setReported(null)}
      />
    </Page>
  )
}

function Head({ post }: { post: WantedPostRecord }) {
  const { t } = useTranslation('wanted')
  const statusName = useLiveText(wantedStatusLabel)
  const { catalog_items: product, budget } = post
  return (
    <View className="gap-2">
      <View className="flex-row">
        <Tag label={t('badge')} />
      </View>
      <Text accessibilityRole="header" className="text-xl font-bold text-ink">
        {post.title}
      </Text>
      {!!product?.name && (
        <Text className="text-sm text-muted">
          {[product.brand, product.name].filter(Boolean).join('｜')}
        </Text>
      )}
      {budget === null ? (
        <Text className="text-sm text-muted">{t('detail.budgetOpen')}</Text>
      ) : (
        <Text className="text-2xl text-accent font-display">
          {t('budgetUpTo', { amount: ntd(budget) })}
          {post.budget_negotiable && (
            <Text className="font-sans text-sm font-normal text-muted">
              {t('detail.budgetNegotiable')}
            </Text>
          )}
        </Text>
      )}
      {post.status !== 'open' && (
        <Text className="text-base font-semibold text-danger">{statusName(post.status)}</Text>
      )}
    </View>
  )
}

function Terms({ post }: { post: WantedPostRecord }) {
  const { t } = useTranslation('wanted')
  const methodName = useLiveText(paymentMethodLabel)
  const countyName = useLiveText(countyLabel)
  const { condition, meetup_area: area } = post
  return (
    <SpecRows
      rows={[
        [
          t('detail.spec.condition'),
          (condition === 'new' || condition === 'used') && t(`condition.${condition}`),
        ],
        [
          t('detail.spec.methods'),
          post.trade_methods.map((method) => methodName(method)).join(t('listSep')),
        ],
        [t('detail.spec.meetup'), area && countyName(area)],
      ]}
    />
  )
}

function OwnerBar({ share }: { share: TradeShare }) {
  const { t } = useTranslation('wanted')
  const push = useGuardedPush()
  return (
    <View className="flex-row gap-3">
      <Button label={t('detail.manage')} onPress={() => push('/wanted/mine')} className="flex-1" />
      <ShareButton share={share} />
    </View>
  )
}

function AnswerBar({ post }: { post: WantedPostRecord }) {
  const { t } = useTranslation('wanted')
  const statusName = useLiveText(wantedStatusLabel)
  const { mutate: answer, isPending } = useWantedAnswer(post)
  if (post.status !== 'open') {
    return <Button disabled label={statusName(post.status)} onPress={() => {}} />
  }
  return (
    <Button
      label={t(isPending ? 'detail.opening' : 'detail.respond')}
      loading={isPending}
      onPress={() => answer()}
    />
  )
}
