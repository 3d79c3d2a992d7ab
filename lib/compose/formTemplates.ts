import { useFocusEffect } from 'expo-router'
import { useCallback, useState } from 'react'
import { AccessibilityInfo, Alert } from 'react-native'

import type { ComposeForm } from '@/lib/compose/composeForm'
import {
  applyTemplateToForm,
  defaultTemplateName,
  MAX_TEMPLATE_CATEGORIES,
  MAX_TEMPLATES,
  normalizeTemplateName,
  sameTemplateForm,
  templateFromForm,
  templateIsEmpty,
  validateTemplateFields,
  type PostTemplateFields,
  type TemplateApplyResult,
  type TemplateFormState,
} from '@/lib/compose/templateRules'
import { usePostTemplates, useSaveTemplate, type PostTemplateRecord } from '@/lib/compose/templates'
import { confirmAsync, showFailure } from '@/lib/core/alerts'
import { isDuplicate } from '@/lib/core/backend/refusals'
import { getCategories, labelOf, useCategories } from '@/lib/core/categories/categoryStore'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { i18n } from '@/lib/core/texts/i18n'
import { SCALES } from '@/lib/core/texts/options'

interface AppliedTemplate {
  name: string
  /** Messages that tell which parts of the template were left out, and why. */
  notices: string[]
  canRetryCategories: boolean
  before: TemplateFormState
  after: TemplateFormState
}

interface FormTemplatesOptions {
  composeForm: ComposeForm
  /** Something else works on the form. */
  isLocked: boolean
}

/** The member's templates as the form uses them: apply, undo, save. */
export function useFormTemplates({ composeForm, isLocked }: FormTemplatesOptions) {
  const { form, change, shelves } = composeForm
  const { templates, templatesError, reloadTemplates } = usePostTemplates()
  const { remote, reload: reloadCategories } = useCategories()
  const [applied, setApplied] = useState<AppliedTemplate | null>(null)
  // A template can be undone only until one of its fields is edited.
  if (applied && !sameTemplateForm(form, applied.after)) setApplied(null)
  useFocusEffect(useCallback(() => () => setApplied(null), []))

  const canApply = !isLocked && remote !== 'pending' && shelves.shelvesReady && !!templates

  function apply(template: PostTemplateRecord) {
    const { form: after, ...result } = applyTemplateToForm(form, template, {
      categories: getCategories().map(({ value }) => value),
      categoriesRemote: remote,
      shelves: shelves.shelves.map(({ id }) => id),
      scales: SCALES,
    })
    const notices = leftOutNotices(result)
    if (!result.changed) {
      setApplied(null)
      return Alert.alert(
        i18n.t('compose:template.nothingToApplyTitle'),
        notices.join('\n') || i18n.t('compose:template.nothingToApply'),
      )
    }
    const canRetryCategories = result.unverifiedCategories > 0
    setApplied({ name: template.name, notices, canRetryCategories, before: form, after })
    change(after)
  }

  function undo() {
    if (!applied) return
    const { cats, scale, caption, nsfw, profileOnly, shelfSel } = applied.before
    change({ cats, scale, caption, nsfw, profileOnly, shelfSel })
    setApplied(null)
    AccessibilityInfo.announceForAccessibility(i18n.t('compose:template.undone'))
  }

  /** What the template bar is waiting for, with a retry if loading it has failed. */
  function hint(): { text: string; retry?: () => unknown } | null {
    if (isLocked) return null
    if (remote === 'pending') return { text: i18n.t('compose:template.hint.categoriesLoading') }
    if (shelves.shelvesError) {
      return {
        text: i18n.t('compose:template.hint.shelvesFailed'),
        retry: shelves.refetchShelves,
      }
    }
    if (!shelves.shelvesReady) return { text: i18n.t('compose:template.hint.shelvesLoading') }
    if (templatesError) {
      return { text: i18n.t('compose:template.hint.templatesFailed'), retry: reloadTemplates }
    }
    return templates ? null : { text: i18n.t('compose:template.hint.templatesLoading') }
  }

  return {
    templates: templates ?? [],
    canApply,
    apply,
    applied,
    canUndo: !isLocked,
    undo,
    hint,
    retryCategories: applied?.canRetryCategories && remote !== 'ok' ? reloadCategories : undefined,
    saving: useTemplateSaving(form, templates),
  }
}

export type FormTemplates = ReturnType<typeof useFormTemplates>

type LeftOut = Omit<TemplateApplyResult, 'form' | 'changed'>

function leftOutNotices(result: LeftOut): string[] {
  const { droppedCategories, unverifiedCategories, droppedScale, droppedShelves } = result
  const notice = (
    key: 'droppedCategories' | 'unverifiedCategories' | 'droppedShelves',
    count: number,
  ) => count > 0 && i18n.t(`compose:template.notice.${key}`, { count })
  return [
    notice('droppedCategories', droppedCategories),
    notice('unverifiedCategories', unverifiedCategories),
    droppedScale && i18n.t('compose:template.notice.droppedScale', { scale: droppedScale }),
    result.captionSkipped && i18n.t('compose:template.notice.captionSkipped'),
    notice('droppedShelves', droppedShelves),
  ].filter((text) => !!text) as string[]
}

/** Saves what the form holds now as a template, under a name that its dialog asks for. */
function useTemplateSaving(
  form: TemplateFormState,
  templates: readonly PostTemplateRecord[] | undefined,
) {
  const push = useGuardedPush()
  const { mutateAsync: save, isPending } = useSaveTemplate()
  const [request, setRequest] = useState<{
    defaultName: string
    fields: PostTemplateFields
  } | null>(null)

  function open() {
    const fields = templateFromForm(form)
    if (templateIsEmpty(fields)) {
      return Alert.alert(
        i18n.t('compose:template.emptyTitle'),
        i18n.t('compose:template.emptyBody'),
      )
    }
    const problem = validateTemplateFields(fields)
    if (problem) {
      const max = MAX_TEMPLATE_CATEGORIES
      return Alert.alert(
        i18n.t('compose:template.blockedTitle'),
        i18n.t(`compose:template.${problem}`, { max }),
      )
    }
    const [category] = fields.categories
    const names = (templates ?? []).map(({ name }) => name)
    const numbered = (n: number) => i18n.t('compose:template.defaultName', { n })
    const label = category ? labelOf(category) : null
    setRequest({ fields, defaultName: defaultTemplateName(label, names, numbered) })
  }

  async function submit(typed: string) {
    if (!request || isPending) return
    const name = normalizeTemplateName(typed)
    const failedTitle = i18n.t('compose:template.saveFailed')
    try {
      const outcome = await save({
        name,
        fields: request.fields,
        confirmOverwrite: () => askToReplace(name),
      })
      if (outcome === 'changed') {
        return Alert.alert(failedTitle, i18n.t('compose:template.changedBody'))
      }
      if (outcome === 'cancelled') return
      setRequest(null)
      if (outcome === 'limit' && (await askToManage())) push('/profile/post-templates')
    } catch (error) {
      showFailure(failedTitle, error, [[isDuplicate, i18n.t('compose:template.duplicate')]])
    }
  }

  return { request, open, submit, isPending, close: () => setRequest(null) }
}

const ask = (title: string, body: string) =>
  confirmAsync(title, body, i18n.t('common:action.confirm'), i18n.t('common:action.cancel'))

const askToReplace = (name: string) =>
  ask(i18n.t('compose:template.overwriteTitle'), i18n.t('compose:template.overwriteBody', { name }))

const askToManage = () =>
  ask(
    i18n.t('compose:template.limitTitle'),
    i18n.t('compose:template.limitBody', { max: MAX_TEMPLATES }),
  )
