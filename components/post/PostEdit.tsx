import { useLocalSearchParams, useNavigation, useRouter } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { Text, View, type ScrollView } from 'react-native'
import { useAnimatedRef } from 'react-native-reanimated'

import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { Field } from '@/components/core/Field'
import { Page } from '@/components/core/Page'
import { pageStateOf } from '@/components/core/PageNotice'
import { SubmitButton } from '@/components/core/SubmitButton'
import { SwitchRow } from '@/components/core/SwitchRow'
import { CaptionField } from '@/components/post/CaptionField'
import { PhotoGrid } from '@/components/post/PhotoGrid'
import { PostLabels } from '@/components/post/PostLabels'
import { PostPreview } from '@/components/post/PostPreview'
import { VideoLinks } from '@/components/post/VideoLinks'
import { useGuestMode } from '@/lib/core/session/session'
import { useDeletePost } from '@/lib/post/postDeletion'
import {
  decideAfterDeleteFromEdit,
  useEditedPost,
  usePostEditForm,
  type EditedPost,
} from '@/lib/post/postEdit'
import { CATALOG_TAGS_MAX } from '@/lib/post/postLabels'
import { MAX_IMAGES } from '@/lib/post/postMedia'
import { useSavePost } from '@/lib/post/postSave'

/** The form in which authors edit a published post. */
export function PostEdit() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('post')
  const { memberUid } = useGuestMode()
  const { post, ...query } = useEditedPost(id)

  if (post && post.author_id === memberUid) return <EditForm post={post} />
  return (
    <Page
      title={t('edit.title')}
      state={
        post
          ? { kind: 'forbidden', title: t('edit.onlyOwn') }
          : pageStateOf(query, { title: t('loadFailed'), hint: t('loadFailedHint') })
      }
    />
  )
}

function EditForm({ post }: { post: EditedPost }) {
  const { t } = useTranslation(['post', 'compose'])
  const page = useAnimatedRef<ScrollView>()
  const form = usePostEditForm(post)
  const { busy, progress, save } = useSavePost(post, form)
  const { isDeleting, confirmDelete } = useDeletePost({
    postId: post.id,
    onDeleted: useCloseDeletedPost(post.id),
  })
  const { media, labels } = form

  return (
    <Page title={t('edit.title')} ref={page}>
      <Field label={t('edit.preview')}>
        <PostPreview form={form} />
      </Field>
      <PhotoGrid
        marksNew
        media={media}
        label={t('edit.photosLabel', { max: MAX_IMAGES })}
        hint={t('edit.reorderHint')}
        scrollableRef={page}
        disabled={busy}
      />
      <VideoLinks media={media} disabled={busy} />
      <CaptionField
        labels={labels}
        scrollableRef={page}
        label={t('edit.captionLabel')}
        placeholder={t('edit.captionPlaceholder')}
        disabled={busy}
      />
      <PostLabels
        labels={labels}
        categoryLabel={t('edit.categoryLabel')}
        tagsLabel={t('edit.catalogLabel', { max: CATALOG_TAGS_MAX })}
        addTagLabel={t('edit.catalogAdd')}
        disabled={busy}
      />
      <Card className="px-4 py-2">
        <SwitchRow
          label={t('compose:nsfw.title')}
          hint={t('edit.nsfwHint')}
          value={form.nsfw}
          onChange={form.setNsfw}
          disabled={busy}
        />
        <SwitchRow
          label={t('compose:profileOnly.title')}
          hint={t('edit.profileOnlyHint')}
          value={form.profileOnly}
          onChange={form.setProfileOnly}
          disabled={busy}
        />
      </Card>
      <Text className="text-sm text-muted">{t('edit.editNote')}</Text>
      <SubmitButton
        label={t('edit.save')}
        busy={busy}
        progress={progress}
        picking={media.picking}
        disabled={isDeleting || !media.imgs.length}
        onPress={() => void save()}
      />
      <View className="border-t border-line pt-3">
        <Button
          variant="dangerGhost"
          label={t(isDeleting ? 'edit.deleting' : 'delete.title')}
          disabled={busy || isDeleting}
          onPress={confirmDelete}
        />
      </View>
    </Page>
  )
}

/** Returns a function that closes the form of a deleted post, and the post's screen below it. */
function useCloseDeletedPost(postId: string) {
  const navigation = useNavigation()
  const router = useRouter()
  return () => {
    if (!navigation.isFocused()) return
    const state = navigation.getState()
    const decision = state
      ? decideAfterDeleteFromEdit(state.routes, state.index, postId)
      : ({ kind: 'home' } as const)
    if (decision.kind === 'pop') router.dismiss(decision.count)
    else router.replace('/(tabs)')
  }
}
