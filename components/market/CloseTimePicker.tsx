import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { FlatList, Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { ChoiceChips } from '@/components/core/ChoiceChips'
import { Field } from '@/components/core/Field'
import { Sheet } from '@/components/core/Sheet'
import { serverNow, stamp, useNow } from '@/lib/core/clock'
import {
  chosenMoment,
  CLOSE_DAYS,
  CLOSE_MINUTES,
  monthDay,
  startChoice,
  weekdayOf,
  type CloseChoice,
} from '@/lib/market/closeTimes'

interface CloseTimePickerProps {
  visible: boolean
  /** The time to start with; ignored if it has passed. */
  initial?: Date | null
  title?: string
  /** Whether the confirmed time is being sent. */
  busy?: boolean
  onClose: () => void
  /** Called with a time in the future. The parent has to close the sheet. */
  onConfirm: (date: Date) => void
}

/** Picks an end time without typing: one of the next 90 days, the hour and the quarter of it. */
export function CloseTimePicker({ visible, title, onClose, ...picker }: CloseTimePickerProps) {
  const { t } = useTranslation('groupbuy')
  return (
    <Sheet visible={visible} onClose={onClose} title={title ?? t('picker.title')} action={null}>
      <Picker {...picker} onClose={onClose} />
    </Sheet>
  )
}

const HOURS = Array.from({ length: 24 }, (_, hour) => hour)
const DAYS = Array.from({ length: CLOSE_DAYS }, (_, day) => day)
const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Mounted each time the sheet opens, so that it starts with `initial`. */
function Picker({
  initial,
  busy = false,
  onClose,
  onConfirm,
}: Pick<CloseTimePickerProps, 'initial' | 'busy' | 'onClose' | 'onConfirm'>) {
  const { t } = useTranslation(['groupbuy', 'common'])
  const now = useNow()
  // Days are counted from here, so that the chosen one stays the same after midnight.
  const [openedAt] = useState(serverNow)
  const [choice, setChoice] = useState(() => startChoice(initial, openedAt))
  const change = (changes: Partial<CloseChoice>) =>
    setChoice((current) => ({ ...current, ...changes }))

  const moment = chosenMoment(openedAt, choice)
  const isInFuture = moment.getTime() > now
  const text = t('picker.dateTime', {
    date: monthDay(moment),
    weekday: t(`picker.weekday.${weekdayOf(moment)}`),
    time: stamp(moment.getTime(), 'HH:mm'),
  })
  return (
    <View className="gap-5 px-5">
      <Text
        accessibilityLiveRegion="polite"
        className={`text-lg font-bold ${isInFuture ? 'text-accent' : 'text-danger'}`}
      >
        {isInFuture ? text : t('picker.invalid', { time: text })}
      </Text>
      <Field label={t('picker.date')}>
        <FlatList
          horizontal
          data={DAYS}
          extraData={choice.day}
          keyExtractor={String}
          keyboardShouldPersistTaps="handled"
          showsHorizontalScrollIndicator={false}
          initialScrollIndex={Math.max(0, choice.day - 1)}
          getItemLayout={(_data, index) => ({ length: DAY, offset: DAY * index, index })}
          initialNumToRender={8}
          renderItem={({ item: day }) => (
            <DayChip
              date={chosenMoment(openedAt, { ...choice, day })}
              isFirst={day === 0}
              isChosen={day === choice.day}
              onPress={() => change({ day })}
            />
          )}
          className="-mx-5"
          contentContainerStyle={{ paddingHorizontal: 16 }}
        />
      </Field>
      <Field label={t('picker.hour')}>
        <View className="-mx-1">
          <ChoiceChips
            scrolls
            options={HOURS}
            labelOf={twoDigits}
            value={choice.hour}
            onChange={(hour) => change({ hour })}
          />
        </View>
      </Field>
      <ChoiceChips
        label={t('picker.minute')}
        options={CLOSE_MINUTES}
        labelOf={twoDigits}
        value={choice.minute as (typeof CLOSE_MINUTES)[number]}
        onChange={(minute) => change({ minute })}
      />
      <View className="flex-row gap-3">
        <Button
          variant="secondary"
          label={t('common:action.cancel')}
          onPress={onClose}
          className="flex-1"
        />
        <Button
          label={t('common:action.confirm')}
          loading={busy}
          disabled={!isInFuture}
          onPress={() => onConfirm(moment)}
          className="flex-1"
        />
      </View>
    </View>
  )
}

/** The width of a day in the row. */
const DAY = 68

interface DayChipProps {
  date: Date
  isFirst: boolean
  isChosen: boolean
  onPress: () => void
}

function DayChip({ date, isFirst, isChosen, onPress }: DayChipProps) {
  const { t } = useTranslation('groupbuy', { keyPrefix: 'picker' })
  const weekday = isFirst ? t('today') : t(`weekday.${weekdayOf(date)}`)
  return (
    <View style={{ width: DAY }} className="px-1">
      <Pressable
        accessibilityRole="radio"
        accessibilityLabel={`${monthDay(date)} ${weekday}`}
        accessibilityState={{ checked: isChosen }}
        onPress={onPress}
        className={`min-h-14 items-center justify-center rounded-xl border active:opacity-70 ${isChosen ? 'border-accent bg-accent' : 'border-line bg-surface'}`}
      >
        <Text className={`text-sm font-semibold ${isChosen ? 'text-white' : 'text-ink'}`}>
          {monthDay(date)}
        </Text>
        <Text numberOfLines={1} className={`text-2xs ${isChosen ? 'text-white' : 'text-muted'}`}>
          {weekday}
        </Text>
      </Pressable>
    </View>
  )
}
