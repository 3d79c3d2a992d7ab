import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Avatar } from '@/components/core/Avatar'
import { Icon } from '@/components/core/Icon'
import { ImageCarousel } from '@/components/core/media/ImageCarousel'
import { CardActions } from '@/components/post/CardActions'
import { CardChips } from '@/components/post/CardChips'
import { Handle } from '@/components/post/Handle'
import { MentionText } from '@/components/post/MentionText'
import { PostSaleSection } from '@/components/post/PostSaleSection'
import { carouselMedia } from '@/lib/core/media/carouselMedia'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useLiveText } from '@/lib/core/texts/liveText'
import { personName } from '@/lib/core/texts/people'
import type { PostActions } from '@/lib/post/detailActions'
import type { PostRecord } from '@/lib/post/postRecords'
import { usePostSaleInfo } from '@/lib/post/saleHistory'
import { timeAgo } from '@/lib/post/timeAgo'

interface PostBlockProps {
  post: PostRecord
  actions: PostActions
  now: number
  onPressImage: (index: number) => void
  onComment: () => void
}

/** A post in full, above its comments. */
export function PostBlock({ post, actions, now, onPressImage, onComment }: PostBlockProps) {
  const saleRevisions = usePostSaleInfo(post.id, post.for_sale)
  return (
    <View className="mb-2 gap-4 border-b border-line pb-5">
      <View>
        <AuthorRow post={post} now={now} onPress={actions.onOpenAuthor} />
        <ImageCarousel
          key={post.edited_at}
          images={carouselMedia(post.post_images, post.post_videos)}
          applyCrop
          nsfw={post.is_nsfw}
          onPressImage={onPressImage}
          onDoubleTap={actions.onDoubleTap}
        />
      </View>
      <View className="gap-4 px-4">
        <CardActions
          postId={post.id}
          liked={!!post.liked_by_me}
          likeCount={post.like_count}
          likePending={actions.likePending}
          saved={!!post.saved_by_me}
          commentCount={post.comment_count}
          onLike={actions.onLike}
          onShowLikers={actions.onShowLikers}
          onComment={onComment}
          onShowComments={onComment}
          onShare={actions.onShare}
          onSave={actions.onSave}
        />
        {!!post.caption && (
          <MentionText selectable text={post.caption} className="text-base text-ink" />
        )}
        <PostSaleSection
          post={post}
          isAuthor={actions.isOwn}
          saleRevisions={saleRevisions}
          onEditSale={actions.onEditSale}
          onBuy={actions.onBuy}
          buyPending={actions.buyPending}
        />
        <CardChips
          categories={post.categories}
          scale={post.scale}
          hashtags={post.hashtags}
          caption={post.caption}
          onOpenCategory={actions.onOpenCategory}
          onOpenScale={actions.onOpenScale}
          onOpenTag={actions.onOpenTag}
        />
        <TaggedProducts tags={post.post_catalog_tags} />
      </View>
    </View>
  )
}

interface AuthorRowProps {
  post: PostRecord
  now: number
  onPress: () => void
}

function AuthorRow({ post, now, onPress }: AuthorRowProps) {
  const { t } = useTranslation('post')
  const ago = useLiveText(timeAgo)
  const nameOf = useLiveText(personName)
  const { author_id, profiles, created_at, edited_at } = post
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      className="min-h-14 flex-row items-center gap-2.5 px-4 py-2 active:opacity-60"
    >
      <Avatar
        path={profiles?.avatar_url}
        size={32}
        name={profiles && nameOf(profiles)}
        seed={author_id}
        kind={profiles ? 'user' : 'deleted'}
      />
      <View className="min-w-0 flex-1">
        <View className="flex-row items-center gap-1.5">
          <Text numberOfLines={1} className="shrink text-sm font-bold text-ink">
            {nameOf(profiles)}
          </Text>
          <Handle username={profiles?.username} className="shrink" />
        </View>
        <Text className="text-xs text-muted">
          {ago(created_at, now)}
          {!!edited_at && t('editedSuffix')}
        </Text>
      </View>
    </Pressable>
  )
}

/** The products of the catalog that the post shows. */
function TaggedProducts({ tags }: { tags: PostRecord['post_catalog_tags'] }) {
  const push = useGuardedPush()
  const items = tags.flatMap((tag) => tag.catalog_items ?? [])
  if (!items.length) return null
  return (
    <View className="flex-row flex-wrap gap-2">
      {items.map(({ id, name }) => (
        <Pressable
          key={id}
          accessibilityRole="button"
          onPress={() => push({ pathname: '/item/[id]', params: { id } })}
          className="min-h-9 max-w-full flex-row items-center gap-1.5 rounded-xl border border-line bg-surface px-3 py-1.5 active:opacity-60"
        >
          <Icon name="cube-outline" size={14} className="text-accent" />
          <Text numberOfLines={1} className="shrink text-sm font-semibold text-ink">
            {name}
          </Text>
        </Pressable>
      ))}
    </View>
  )
}
