import { memo } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Avatar } from '@/components/core/Avatar'
import { Icon } from '@/components/core/Icon'
import { ImageCarousel } from '@/components/core/media/ImageCarousel'
import { CardActions } from '@/components/post/CardActions'
import { CardCaption } from '@/components/post/CardCaption'
import { CardChips, ChipHint } from '@/components/post/CardChips'
import { CardSaleLine } from '@/components/post/CardSaleLine'
import { Handle } from '@/components/post/Handle'
import { SpecChips } from '@/components/post/SpecChips'
import { carouselMedia, isPlainPicture } from '@/lib/core/media/carouselMedia'
import type { PostRecord } from '@/lib/post/postRecords'

/** Callbacks must keep their identity from render to render: see `FeedCard`. */
export interface FeedCardProps {
  item: PostRecord
  /** The id of the signed-in member; not set for guests. */
  uid: string | null | undefined
  cardW: number
  /** Whether a like of this post is being saved. */
  likePending: boolean
  onOpenDetail: (postId: string) => void
  /** Without it, a tap on a picture opens the post. */
  onPressImage?: (item: PostRecord, index: number) => void
  onOpenComment: (postId: string) => void
  onOpenPostMenu: (postId: string, isOwn: boolean) => void
  onOpenAuthor: (authorId: string) => void
  /** `onLike` and `onSave` get the state before the tap. */
  onLike: (postId: string, liked: boolean) => void
  onSave: (postId: string, saved: boolean) => void
  onShowLikers: (postId: string) => void
  onOpenSaleModal: (item: PostRecord) => void
  onShare: (item: PostRecord) => void
  onMention?: (username: string) => void
  onOpenCategory?: (code: string) => void
  onOpenScale?: (scale: string) => void
  onOpenTag?: (tag: string) => void
  showCategoryHint: boolean
  onDismissCategoryHint: () => void
}

/**
 * One post of a list. Lists render all their rows again whenever their data changes, so the card
 * is a `memo`: it only renders again when one of its own props changes.
 */
export const FeedCard = memo(function FeedCard(props: FeedCardProps) {
  const { item, uid, cardW, likePending, onPressImage, onOpenDetail, onLike } = props
  const { id } = item
  const liked = item.liked_by_me ?? false
  const saved = item.saved_by_me ?? false
  const isOwn = item.author_id === uid
  const figure = item.post_catalog_tags?.find((tag) => tag.catalog_items)?.catalog_items
  const showsHint = props.showCategoryHint && !!props.onOpenCategory && !!item.categories?.length

  const openDetail = () => onOpenDetail(id)
  // The list recycles cards: one card shows several posts in turn. The keys reset what the reader
  // did to the previous post (reveal, swipe, expand). A single plain picture has no such state, so
  // it keeps its key: mounting a picture again is expensive.
  return (
    <View className="bg-surface pb-4">
      <AuthorRow
        item={item}
        onOpenAuthor={() => props.onOpenAuthor(item.author_id)}
        onOpenMenu={() => props.onOpenPostMenu(id, isOwn)}
      />
      <ImageCarousel
        key={isPlainPicture(item) ? 'picture' : id}
        images={carouselMedia(item.post_images, item.post_videos)}
        width={cardW}
        applyCrop
        inList
        nsfw={item.is_nsfw}
        onPressImage={(index) => (onPressImage ? onPressImage(item, index) : onOpenDetail(id))}
        onDoubleTap={() => !liked && !likePending && onLike(id, false)}
      />
      <View className="gap-3 px-4 pt-3">
        {figure && <SpecChips tag={figure} />}
        <CardChips
          categories={item.categories}
          scale={item.scale}
          hashtags={item.hashtags}
          caption={item.caption}
          onOpenCategory={props.onOpenCategory}
          onOpenScale={props.onOpenScale}
          onOpenTag={props.onOpenTag}
        />
        {showsHint && <ChipHint onDismiss={props.onDismissCategoryHint} />}
        <CardActions
          postId={id}
          liked={liked}
          likeCount={item.like_count}
          likePending={likePending}
          saved={saved}
          commentCount={item.comment_count}
          onLike={() => onLike(id, liked)}
          onShowLikers={() => props.onShowLikers(id)}
          onComment={() => props.onOpenComment(id)}
          onShowComments={openDetail}
          onShare={() => props.onShare(item)}
          onSave={() => props.onSave(id, saved)}
        />
        <CardSaleLine
          forSale={item.for_sale}
          price={item.sale_price}
          negotiable={item.sale_negotiable}
          isOwn={isOwn}
          onOpen={openDetail}
          onEdit={() => props.onOpenSaleModal(item)}
        />
        <CardCaption
          key={id}
          caption={item.caption}
          isEdited={!!item.edited_at}
          onOpen={openDetail}
          onMention={props.onMention}
        />
      </View>
    </View>
  )
})

interface AuthorRowProps {
  item: PostRecord
  onOpenAuthor: () => void
  onOpenMenu: () => void
}

function AuthorRow({ item: { author_id, profiles }, onOpenAuthor, onOpenMenu }: AuthorRowProps) {
  const { t } = useTranslation(['feed', 'common'])
  const name = profiles?.display_name || profiles?.username
  return (
    <View className="flex-row items-center gap-3 px-4 py-2">
      <Pressable
        accessibilityRole="button"
        onPress={onOpenAuthor}
        className="min-h-11 min-w-0 flex-1 flex-row items-center gap-2.5 active:opacity-60"
      >
        <Avatar
          path={profiles?.avatar_url}
          size={32}
          name={name}
          seed={author_id}
          kind={profiles ? 'user' : 'deleted'}
        />
        <View className="min-w-0 flex-1">
          <Text numberOfLines={1} className="text-sm font-bold text-ink">
            {name || t('common:fallbackUserName')}
          </Text>
          <Handle username={profiles?.username} />
        </View>
      </Pressable>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={t('card.postOptions')}
        hitSlop={12}
        onPress={onOpenMenu}
        className="active:opacity-60"
      >
        <Icon name="ellipsis-horizontal" size={18} className="text-muted" />
      </Pressable>
    </View>
  )
}
