import { useTranslation } from 'react-i18next'
import { ScrollView, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Chip } from '@/components/core/Chip'
import { Field } from '@/components/core/Field'
import { TextDialog } from '@/components/core/TextDialog'
import { TextLink } from '@/components/core/TextLink'
import type { FormTemplates } from '@/lib/compose/formTemplates'
import { MAX_TEMPLATE_NAME, validateTemplateName } from '@/lib/compose/templateRules'
import { templateSummary } from '@/lib/compose/templates'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { tapOnce } from '@/lib/core/screens/tapOnce'
import { useLiveText } from '@/lib/core/texts/liveText'

interface TemplateBarProps {
  state: FormTemplates
  /** Disables saving and managing templates. Applying them depends on `state.canApply`. */
  disabled: boolean
}

/** The member's templates, to fill the form with a tap. */
export function TemplateBar({ state, disabled }: TemplateBarProps) {
  const { t } = useTranslation('compose', { keyPrefix: 'template' })
  const push = useGuardedPush()
  const { templates, applied, saving } = state
  const hint = useLiveText(state.hint)()
  return (
    <Field
      label={t('label')}
      right={
        templates.length > 0 && (
          <Button
            variant="ghost"
            size="sm"
            label={t('manageLink')}
            accessibilityLabel={t('manageA11y')}
            disabled={disabled}
            onPress={() => push('/profile/post-templates')}
            className="-my-2 -mr-4"
          />
        )
      }
    >
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        className="-mx-4"
        contentContainerClassName="gap-2 px-4"
      >
        {templates.map((template) => (
          <Chip
            key={template.id}
            label={template.name}
            accessibilityLabel={t('applyA11y', { name: template.name })}
            look="soft"
            selected={applied?.name === template.name}
            disabled={!state.canApply}
            onPress={() => tapOnce(() => state.apply(template))}
          />
        ))}
        <Chip label={t('save')} disabled={disabled} onPress={saving.open} />
      </ScrollView>
      {hint && (
        <View className="flex-row items-center gap-2">
          <Text className="text-xs text-muted">{hint.text}</Text>
          {hint.retry && <TextLink label={t('retry')} onPress={hint.retry} />}
        </View>
      )}
      {applied && (
        <View accessibilityLiveRegion="polite" className="gap-1 rounded-xl bg-accent/10 px-4 py-2">
          <View className="flex-row items-center justify-between gap-3">
            <Text numberOfLines={1} className="shrink text-sm font-semibold text-ink">
              {t('applied', { name: applied.name })}
            </Text>
            <TextLink
              align="end"
              label={t('undo')}
              disabled={!state.canUndo}
              onPress={state.undo}
            />
          </View>
          {applied.notices.map((notice) => (
            <Text key={notice} className="text-xs text-muted">
              {notice}
            </Text>
          ))}
          {state.retryCategories && (
            <TextLink align="start" label={t('retry')} onPress={state.retryCategories} />
          )}
        </View>
      )}
      <SaveTemplateModal saving={saving} />
    </Field>
  )
}

function SaveTemplateModal({ saving }: { saving: FormTemplates['saving'] }) {
  const { t } = useTranslation('compose', { keyPrefix: 'template.saveModal' })
  const summaryOf = useLiveText(templateSummary)
  const { request } = saving
  return (
    <TextDialog
      visible={!!request}
      title={t('title')}
      placeholder={t('placeholder')}
      initial={request?.defaultName}
      maxLength={MAX_TEMPLATE_NAME}
      accepts={(name) => !validateTemplateName(name)}
      confirm={t('confirm')}
      busy={saving.isPending}
      onSubmit={saving.submit}
      onClose={saving.close}
    >
      {request && (
        <View className="gap-1 rounded-xl bg-muted/10 px-4 py-3">
          <Text className="text-xs font-semibold text-muted">{t('contains')}</Text>
          <Text className="text-sm text-ink">{summaryOf(request.fields)}</Text>
        </View>
      )}
    </TextDialog>
  )
}
