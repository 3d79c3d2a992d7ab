import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Sheet } from '@/components/core/Sheet'
import { TextField } from '@/components/core/TextField'
import { SpecRows } from '@/components/market/SpecRows'
import { serverNow } from '@/lib/core/clock'
import { intlLocaleOf } from '@/lib/core/texts/i18n'
import { ntd } from '@/lib/core/texts/money'
import { parseGroupOrderText, type ImportedGroupOrderDraft } from '@/lib/group-orders/textParser'

const TEXT_MAX = 12_000

/** Not translated: organizers in Taiwan write their announcements like this. */
const SAMPLE = `8 月日本代購團
關單：8/20 23:59
到貨：預計 11 月
付款方式：匯款、7-11 賣貨便
1. 商品 A NT$1,280 限量 5 每人限購 1
2. 商品 B 980 元 數量 8
運費：店到店 60 元`

interface GroupOrderTextImportModalProps {
  visible: boolean
  onClose: () => void
  onApply: (read: ImportedGroupOrderDraft) => void
}

/** Reads a group order from a pasted announcement, and shows the result before it is applied. */
export function GroupOrderTextImportModal({
  visible,
  onClose,
  onApply,
}: GroupOrderTextImportModalProps) {
  const { t } = useTranslation('groupbuy')
  return (
    <Sheet visible={visible} onClose={onClose} title={t('import.title')}>
      <ImportForm onClose={onClose} onApply={onApply} />
    </Sheet>
  )
}

/** Mounted each time the sheet opens, so that it starts empty. */
function ImportForm({ onClose, onApply }: Omit<GroupOrderTextImportModalProps, 'visible'>) {
  const { t } = useTranslation(['groupbuy', 'common'])
  const [text, setText] = useState('')
  const [read, setRead] = useState<ImportedGroupOrderDraft | null>(null)
  return (
    <View className="gap-4 px-5">
      <Text className="text-sm text-muted">{t('import.subtitle')}</Text>
      <TextField
        multiline
        label={t('import.rawLabel')}
        hint={t('import.hint')}
        placeholder={SAMPLE}
        value={text}
        maxLength={TEXT_MAX}
        onChangeText={(changed) => {
          setText(changed)
          setRead(null)
        }}
      />
      {read && <Preview read={read} />}
      <View className="flex-row gap-3">
        <Button
          variant="secondary"
          className="flex-1"
          label={t('common:action.cancel')}
          onPress={onClose}
        />
        {read ? (
          <Button
            className="flex-1"
            label={t('import.apply')}
            disabled={!read.title && !read.items.length}
            onPress={() => onApply(read)}
          />
        ) : (
          <Button
            className="flex-1"
            label={t('import.analyze')}
            disabled={!text.trim()}
            onPress={() => setRead(parseGroupOrderText(text, serverNow()))}
          />
        )}
      </View>
    </View>
  )
}

function Preview({ read }: { read: ImportedGroupOrderDraft }) {
  const { t, i18n } = useTranslation('groupbuy')
  const locale = intlLocaleOf(i18n.language)
  const closeAt = read.closeAtISO && new Date(read.closeAtISO).toLocaleString(locale)
  return (
    <View className="gap-3">
      <Text accessibilityRole="header" className="text-base font-bold text-ink">
        {t('import.previewTitle')}
      </Text>
      <SpecRows
        rows={[
          [t('import.titleLabel'), read.title || t('import.unrecognized')],
          [t('shared.closeTime'), closeAt || t('import.keepFormTime')],
          [t('import.payment'), read.paymentNote || t('import.unrecognized')],
        ]}
      />
      <Text className="text-sm font-semibold text-ink">
        {t('import.items', { n: read.items.length })}
      </Text>
      {read.items.map((item, index) => (
        <View key={item.sourceLine} className="gap-0.5">
          <Text className="text-sm font-semibold text-ink">{`${index + 1}. ${item.title}`}</Text>
          <Text className="text-xs text-muted">
            {[
              ntd(item.price),
              item.maxQty !== null && t('import.maxQty', { n: item.maxQty }),
              item.perPersonLimit !== null && t('import.perPerson', { n: item.perPersonLimit }),
            ]
              .filter(Boolean)
              .join(' · ')}
          </Text>
        </View>
      ))}
      {!read.items.length && <Text className="text-sm text-danger">{t('import.noItems')}</Text>}
      {read.warnings.length > 0 && (
        <View className="gap-1 rounded-xl bg-accent/10 p-3">
          <Text className="text-sm font-semibold text-ink">{t('import.confirmFirst')}</Text>
          {read.warnings.map((warning) => (
            <Text key={warning} className="text-sm text-ink">{`• ${warning}`}</Text>
          ))}
        </View>
      )}
    </View>
  )
}
