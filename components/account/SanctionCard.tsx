import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { SubmitButton } from '@/components/core/SubmitButton'
import { TextField } from '@/components/core/TextField'
import { TextLink } from '@/components/core/TextLink'
import {
  APPEAL_REASON_MAX,
  appealGate,
  useAppeal,
  type AppealRecord,
  type Sanction,
} from '@/lib/account/appeals'
import { stamp } from '@/lib/core/clock'
import { useLiveText } from '@/lib/core/texts/liveText'

const dated = (at: string) => stamp(at, 'YYYY/MM/DD HH:mm')

interface SanctionCardProps {
  uid: string
  sanction: Sanction
  /** The appeals against this sanction, newest first. */
  appeals: readonly AppealRecord[]
  isOpen: boolean
  onOpenChange: (open: boolean) => void
}

/** One sanction, the outcome of earlier appeals against it, and the form for a new one. */
export function SanctionCard({ uid, sanction, appeals, isOpen, onOpenChange }: SanctionCardProps) {
  const { t } = useTranslation('appeal')
  const gate = useLiveText(appealGate)(appeals, sanction.roundStartAt)
  const [latest] = appeals
  return (
    <Card className="gap-3 p-4">
      <View className="gap-1">
        <Text className="text-base font-bold text-danger">{sanction.title}</Text>
        <Text className="text-sm text-ink">{sanction.description}</Text>
      </View>
      {sanction.kind !== 'ban' && (
        <Text className="text-sm text-muted">{t('card.freezeNote')}</Text>
      )}
      {latest && <LatestAppeal appeal={latest} />}
      {gate.rejectedThisRound > 0 && (
        <Text className="text-sm font-bold text-danger">
          {t('card.rejectedRounds', { count: gate.rejectedThisRound })}
        </Text>
      )}
      {appeals.length > 1 && <AppealHistory appeals={appeals} />}
      {gate.canAppeal ? (
        <AppealForm
          uid={uid}
          sanction={sanction}
          needsNewFacts={gate.needsNewFacts}
          isOpen={isOpen}
          onOpenChange={onOpenChange}
        />
      ) : (
        gate.latest !== 'pending' && (
          <Text className="rounded-xl bg-muted/10 p-3 text-sm text-muted">{gate.reason}</Text>
        )
      )}
    </Card>
  )
}

function LatestAppeal({ appeal }: { appeal: AppealRecord }) {
  const { t } = useTranslation('appeal')
  const { status, resolve_note: note, created_at: createdAt, resolved_at: resolvedAt } = appeal
  return (
    <View className="gap-1 rounded-xl bg-muted/10 p-3">
      <Text className="text-sm font-semibold text-ink">
        {t('card.latest', { status: t(`status.${status}`) })}
      </Text>
      {!!note && <Text className="text-sm text-ink">{t('card.resolveNote', { note })}</Text>}
      <Text className="text-xs text-muted">
        {t('card.submittedAt', { date: dated(createdAt) })}
        {resolvedAt && t('card.resultAt', { date: dated(resolvedAt) })}
      </Text>
      {(status === 'pending' || status === 'closed') && (
        <Text className="text-xs text-muted">{t(`card.${status}Hint`)}</Text>
      )}
    </View>
  )
}

function AppealHistory({ appeals }: { appeals: readonly AppealRecord[] }) {
  const { t } = useTranslation('appeal')
  return (
    <View className="gap-1 rounded-xl border border-line p-3">
      <Text className="text-sm font-semibold text-ink">{t('card.history')}</Text>
      {appeals.map(({ id, created_at: createdAt, status, resolve_note: note }) => (
        <Text key={id} className="text-xs text-muted">
          {[dated(createdAt), t(`status.${status}`), note].filter(Boolean).join('・')}
        </Text>
      ))}
    </View>
  )
}

interface AppealFormProps extends Omit<SanctionCardProps, 'appeals'> {
  needsNewFacts: boolean
}

/** Keeps the typed text while it is closed. */
function AppealForm({ uid, sanction, needsNewFacts, isOpen, onOpenChange }: AppealFormProps) {
  const { t } = useTranslation(['appeal', 'common'])
  const [text, setText] = useState('')
  const reason = text.trim()
  const appeal = useAppeal(uid, sanction, () => {
    setText('')
    onOpenChange(false)
  })
  return (
    <>
      {needsNewFacts && (
        <Text className="rounded-xl bg-accent/10 p-3 text-sm text-ink">{t('card.newFacts')}</Text>
      )}
      {isOpen ? (
        <>
          <TextField
            multiline
            label={t('card.reasonLabel')}
            placeholder={t('card.reasonPlaceholder')}
            value={text}
            onChangeText={setText}
            maxLength={APPEAL_REASON_MAX}
            editable={!appeal.isPending}
          />
          <SubmitButton
            label={t('card.submit')}
            busy={appeal.isPending}
            progress={t('card.submitting')}
            disabled={!reason}
            onPress={() => appeal.mutate(reason)}
          />
          <TextLink
            quiet
            label={t('common:action.cancel')}
            disabled={appeal.isPending}
            onPress={() => onOpenChange(false)}
          />
        </>
      ) : (
        <Button label={t('card.open')} onPress={() => onOpenChange(true)} />
      )}
    </>
  )
}
