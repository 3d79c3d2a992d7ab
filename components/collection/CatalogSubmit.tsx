import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { CategoryPicker } from '@/components/core/CategoryPicker'
import { Chip } from '@/components/core/Chip'
import { ChoiceChips } from '@/components/core/ChoiceChips'
import { Field } from '@/components/core/Field'
import { FormFields } from '@/components/core/FormFields'
import { Page } from '@/components/core/Page'
import { SubmitButton } from '@/components/core/SubmitButton'
import { Tag } from '@/components/core/Tag'
import { TextField } from '@/components/core/TextField'
import { TextLink } from '@/components/core/TextLink'
import {
  canSubmit,
  EMPTY_SUBMISSION,
  existingCategory,
  SUGGEST,
  useOwnSubmissions,
  useSubmission,
  type SubmissionForm,
} from '@/lib/collection/submissions'
import { labelOf } from '@/lib/core/categories/categoryStore'
import { useGuestMode } from '@/lib/core/session/session'
import { useLiveText } from '@/lib/core/texts/liveText'
import { scaleLabel, SCALES } from '@/lib/core/texts/options'

/** The screen on which members propose what the catalog lacks. */
export function CatalogSubmit() {
  const { t } = useTranslation('catalog', { keyPrefix: 'submit' })
  const { memberUid } = useGuestMode()
  const [form, setForm] = useState(EMPTY_SUBMISSION)
  const { submit, isSubmitting, isUnanswered } = useSubmission(memberUid, () =>
    setForm(EMPTY_SUBMISSION),
  )
  const change = (fields: Partial<SubmissionForm>) =>
    setForm((current) => ({ ...current, ...fields }))
  const isSuggestion = form.category === SUGGEST

  const field = (key: 'brand' | 'series' | 'character', maxLength = 50) => (
    <TextField
      label={t(key)}
      placeholder={t(`${key}Placeholder`)}
      value={form[key]}
      onChangeText={(text) => change({ [key]: text })}
      maxLength={maxLength}
    />
  )
  return (
    <Page title={t('title')} state={memberUid ? null : 'loading'}>
      <Text className="text-sm text-muted">{t('intro')}</Text>
      <FormFields locked={isSubmitting || isUnanswered}>
        <Field label={t('category')}>
          <CategoryPicker
            variant="accentSoft"
            // Cuts the last visible row in half, to show that there are more.
            maxHeight={280}
            selected={form.category && !isSuggestion ? [form.category] : []}
            onSelect={(category) => change({ category })}
            footer={
              <Chip
                look="soft"
                label={t('suggestCategory')}
                selected={isSuggestion}
                onPress={() => change({ category: SUGGEST })}
              />
            }
          />
        </Field>
        {isSuggestion && (
          <Suggestion
            value={form.suggestion}
            onChange={(suggestion) => change({ suggestion })}
            onChooseExisting={(category) => change({ category, suggestion: '' })}
          />
        )}
        <TextField
          label={isSuggestion ? t('nameOptional') : t('nameRequired')}
          placeholder={isSuggestion ? t('namePlaceholderSuggest') : t('namePlaceholder')}
          value={form.name}
          onChangeText={(name) => change({ name })}
          maxLength={100}
        />
        {field('brand')}
        {field('series')}
        {field('character')}
        <ChoiceChips<string>
          clearable
          scrolls
          label={t('scale')}
          options={SCALES}
          labelOf={scaleLabel}
          value={form.scale}
          onChange={(scale) => change({ scale })}
        />
        <TextField
          multiline
          label={t('note')}
          placeholder={t('notePlaceholder')}
          value={form.note}
          onChangeText={(note) => change({ note })}
          maxLength={300}
        />
      </FormFields>
      <SubmitButton
        label={t('submit')}
        busy={isSubmitting}
        isUnanswered={isUnanswered}
        progress={t('sending')}
        disabled={!canSubmit(form)}
        onPress={() => submit(form)}
      />
      <OwnSubmissions uid={memberUid} />
    </Page>
  )
}

interface SuggestionProps {
  value: string
  onChange: (text: string) => void
  /** Called with the code of the existing category that the member takes instead. */
  onChooseExisting: (code: string) => void
}

function Suggestion({ value, onChange, onChooseExisting }: SuggestionProps) {
  const { t } = useTranslation('catalog', { keyPrefix: 'submit' })
  const categoryName = useLiveText(labelOf)
  const existing = existingCategory(value)
  return (
    <View>
      <TextField
        placeholder={t('suggestPlaceholder')}
        hint={existing ? undefined : t('suggestNote')}
        value={value}
        onChangeText={onChange}
        maxLength={20}
      />
      {existing && (
        <TextLink
          align="start"
          label={t('dupCategory', { input: value.trim(), label: categoryName(existing) })}
          onPress={() => onChooseExisting(existing)}
        />
      )}
    </View>
  )
}

const LOOKS = { pending: 'accent', approved: 'done', rejected: 'neutral' } as const
const STATUSES = Object.keys(LOOKS) as (keyof typeof LOOKS)[]

function OwnSubmissions({ uid }: { uid: string | undefined }) {
  const { t } = useTranslation(['catalog', 'common'])
  const query = useOwnSubmissions(uid)
  if (!query.data?.length) return null
  return (
    <View className="gap-3">
      <Text accessibilityRole="header" className="text-lg font-bold text-ink">
        {t('submit.mine')}
      </Text>
      {query.data.map(({ id, name, brand, ...row }) => {
        const status = STATUSES.find((known) => known === row.status) ?? 'pending'
        return (
          <Card key={id} className="flex-row items-center gap-3 p-4">
            <View className="min-w-0 flex-1">
              <Text numberOfLines={1} className="text-base font-semibold text-ink">
                {name}
              </Text>
              {!!brand && <Text className="text-sm text-muted">{brand}</Text>}
            </View>
            <Tag look={LOOKS[status]} label={t(`submit.status.${status}`)} />
          </Card>
        )
      })}
      {query.hasNextPage && (
        <Button
          variant="secondary"
          size="sm"
          label={t('common:action.loadMore')}
          loading={query.isFetchingNextPage}
          onPress={() => void query.fetchNextPage()}
          className="self-center"
        />
      )}
    </View>
  )
}
