import { FlashList } from '@shopify/flash-list'
import { useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useLocalSearchParams } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Callout, ContestCard } from '@/components/contests/ContestBoxes'
import { ContestButton, ContestChip, ContestLink } from '@/components/contests/ContestButtons'
import { useContestDetail } from '@/components/contests/ContestDetailScreen'
import {
  ContestListFooter,
  ContestScreen,
  ContestSpinner,
  LoadFailed,
  QueryPlaceholder,
} from '@/components/contests/ContestPage'
import { Heading, Muted } from '@/components/contests/ContestText'
import { EntryImage } from '@/components/contests/EntryImage'
import { RowCell } from '@/components/core/lists/RowCell'
import type { ContestDetailRecord } from '@/lib/contests/contests'
import { eligiblePostsQuery, entryPostQuery, type EligiblePost } from '@/lib/contests/eligiblePosts'
import { useEntryAction } from '@/lib/contests/entries'
import { useContestColors } from '@/lib/contests/look'
import { canSubmitIn, canWithdrawIn } from '@/lib/contests/phases'
import { confirmAction } from '@/lib/core/alerts'
import { listView } from '@/lib/core/lists/pagedList'
import { useDesktopColumn } from '@/lib/core/screens/wideWindow'
import { useGuestMode } from '@/lib/core/session/session'
import { useInsets } from '@/lib/core/theme'

/** Enters a contest with one of the member's own posts, or manages the entry. */
export function ContestEnterScreen() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('contest')
  const { memberUid } = useGuestMode()
  const query = useContestDetail(id)
  return (
    <ContestScreen title={t('enter.title')}>
      {query.data && memberUid ? (
        <PostChoice contest={query.data} memberUid={memberUid} />
      ) : (
        <QueryPlaceholder
          query={query}
          failed={t('detail.loadFailed')}
          notFound={t('detail.notFound')}
        />
      )}
    </ContestScreen>
  )
}

interface PostChoiceProps {
  contest: ContestDetailRecord
  memberUid: string
}

const SCREEN_READER_MAX = 60

const shortenForScreenReader = (text: string) => {
  const characters = Array.from(text)
  return characters.length > SCREEN_READER_MAX
    ? `${characters.slice(0, SCREEN_READER_MAX).join('')}…`
    : text
}

function PostChoice({ contest, memberUid }: PostChoiceProps) {
  const { t } = useTranslation('contest')
  const { bottom } = useInsets()
  const column = useDesktopColumn()
  const isOpen = canSubmitIn(contest.phase)
  const posts = useInfiniteQuery({ ...eligiblePostsQuery(memberUid), enabled: isOpen })
  const action = useEntryAction(contest.id)
  const { my_entry: entry } = contest

  const pick = (postId: string) =>
    confirmAction({
      title: t(entry ? 'enter.confirmReplaceTitle' : 'enter.confirmEnterTitle'),
      message: t(entry ? 'enter.confirmReplaceBody' : 'enter.confirmEnterBody'),
      confirmText: t('enter.confirmAction'),
      onConfirm: () => action.mutate({ kind: entry ? 'replace' : 'enter', postId }),
    })
  const view = listView(posts)
  return (
    <FlashList
      data={isOpen ? (posts.data ?? []) : []}
      CellRendererComponent={RowCell}
      extraData={[entry?.post_id, action.isPending]}
      keyExtractor={(post) => post.id}
      contentContainerStyle={{ padding: 18, paddingBottom: bottom + 40, ...column }}
      ListHeaderComponent={
        <ChoiceHeader
          contest={contest}
          isBusy={action.isPending}
          onWithdraw={() => entry && action.mutate({ kind: 'withdraw', entryId: entry.id })}
        />
      }
      renderItem={({ item }) => (
        <PostRow
          post={item}
          isCurrent={item.id === entry?.post_id}
          label={t(entry ? 'enter.replaceBtn' : 'enter.enterBtn')}
          disabled={action.isPending}
          onPick={() => pick(item.id)}
        />
      )}
      ListEmptyComponent={
        !isOpen ? null : view === 'loading' ? (
          <ContestSpinner />
        ) : view === 'failed' ? (
          <LoadFailed title={t('enter.loadFailed')} onRetry={posts.refetch} />
        ) : (
          <LoadFailed title={t('enter.emptyPosts')} hint={t('enter.emptyPostsHint')} />
        )
      }
      ListFooterComponent={isOpen ? <ContestListFooter query={posts} /> : null}
    />
  )
}

interface ChoiceHeaderProps {
  contest: ContestDetailRecord
  isBusy: boolean
  onWithdraw: () => void
}

function ChoiceHeader({ contest, isBusy, onWithdraw }: ChoiceHeaderProps) {
  const { t } = useTranslation('contest')
  const { c } = useContestColors()
  const { phase, my_entry: entry } = contest
  const { data: post } = useQuery({
    ...entryPostQuery(entry?.post_id ?? ''),
    enabled: !!entry?.post_id,
  })
  const isShowcase = entry?.is_showcase || (canSubmitIn(phase) && contest.showcase_entrant)
  const askToWithdraw = () =>
    confirmAction({
      title: t('enter.confirmWithdrawTitle'),
      message: t('enter.confirmWithdrawBody'),
      confirmText: t('enter.confirmAction'),
      destructive: true,
      onConfirm: onWithdraw,
    })
  return (
    <View style={{ gap: 18, paddingBottom: 14 }}>
      {!canSubmitIn(phase) && <Callout text={t('enter.notSubmission')} />}
      {isShowcase && (
        <Callout accent title={t('enter.showcaseTitle')} text={t('enter.showcaseBody')} />
      )}
      {entry && (
        <View style={{ gap: 10 }}>
          <Heading text={t('enter.currentEntry')} size={18} />
          <ContestCard accent style={{ flexDirection: 'row', gap: 12 }}>
            <EntryImage cover={post?.cover} size={65} />
            <View style={{ flex: 1, gap: 4 }}>
              <Text numberOfLines={2} style={{ color: c.ink, fontSize: 13, fontWeight: '600' }}>
                {post?.caption || t('enter.noCaption')}
              </Text>
              {canWithdrawIn(phase) && !isBusy && (
                <ContestLink label={t('enter.withdrawBtn')} onPress={askToWithdraw} />
              )}
            </View>
          </ContestCard>
        </View>
      )}
      {canSubmitIn(phase) && (
        <View style={{ gap: 4 }}>
          <Heading text={t('enter.pickTitle')} />
          <Muted>{t('enter.pickHint')}</Muted>
        </View>
      )}
    </View>
  )
}

interface PostRowProps {
  post: EligiblePost
  isCurrent: boolean
  label: string
  disabled: boolean
  onPick: () => void
}

function PostRow({ post, isCurrent, label, disabled, onPick }: PostRowProps) {
  const { t } = useTranslation('contest')
  const { c } = useContestColors()
  const caption = post.caption || t('enter.noCaption')
  const content = (
    <>
      <EntryImage cover={post.cover} size={65} />
      <View style={{ flex: 1, gap: 8 }}>
        <Text numberOfLines={2} style={{ color: c.ink, fontSize: 13, fontWeight: '400' }}>
          {caption}
        </Text>
        {isCurrent ? (
          <ContestChip label={t('enter.entryTag')} />
        ) : (
          <ContestButton small variant="primary" label={label} disabled={disabled} />
        )}
      </View>
    </>
  )
  const row = [ROW, { borderColor: c.line }]
  if (isCurrent) return <View style={row}>{content}</View>
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={`${shortenForScreenReader(caption)} · ${label}`}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPick}
      className="active:opacity-70"
      style={row}
    >
      {content}
    </Pressable>
  )
}

const ROW = { flexDirection: 'row', gap: 12, paddingVertical: 12, borderTopWidth: 1 } as const
