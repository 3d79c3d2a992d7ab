import { useRef } from 'react'
import { ScrollView, View, type LayoutChangeEvent } from 'react-native'

import { Chip } from '@/components/core/Chip'
import { Field } from '@/components/core/Field'
import { useLiveText } from '@/lib/core/texts/liveText'

interface ChipsProps<Value> {
  label?: string
  hint?: string | null
  /** In the order in which they are offered. */
  options: readonly Value[]
  /** What an option is called: `scaleLabel`, `countyLabel`, … */
  labelOf: (option: Value) => string
  /** Puts the chips in one line that scrolls sideways, for many options. Otherwise they wrap. */
  scrolls?: boolean
  disabled?: boolean
}

type ChoiceProps<Value> = ChipsProps<Value> & { value: Value | null } & (
    | { clearable?: false; onChange: (value: Value) => void }
    /** Pressing the chosen chip clears the choice. */
    | { clearable: true; onChange: (value: Value | null) => void }
  )

/** One choice among several. */
export function ChoiceChips<Value extends string | number>(props: ChoiceProps<Value>) {
  const { value, onChange, clearable, ...chips } = props
  const choose = (option: Value) => {
    if (option !== value) onChange(option)
    else if (clearable) onChange(null)
  }
  return <Chips {...chips} radio isChosen={(option) => option === value} onPress={choose} />
}

interface MultiChoiceProps<Value> extends ChipsProps<Value> {
  /** In the order in which they were chosen. */
  values: readonly Value[]
  onChange: (values: Value[]) => void
}

/** Any number of choices. */
export function MultiChoiceChips<Value extends string | number>({
  values,
  onChange,
  ...chips
}: MultiChoiceProps<Value>) {
  const toggle = (option: Value) =>
    onChange(
      values.includes(option) ? values.filter((value) => value !== option) : [...values, option],
    )
  return <Chips {...chips} isChosen={(option) => values.includes(option)} onPress={toggle} />
}

interface AnyChipsProps<Value> extends ChipsProps<Value> {
  radio?: boolean
  isChosen: (option: Value) => boolean
  onPress: (option: Value) => void
}

function Chips<Value extends string | number>({
  label,
  hint,
  options,
  labelOf,
  scrolls = false,
  disabled,
  radio = false,
  isChosen,
  onPress,
}: AnyChipsProps<Value>) {
  const textOf = useLiveText(labelOf)
  const line = useRef<ScrollView>(null)
  const hasShownChoice = useRef(false)
  const showChoice = ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    if (hasShownChoice.current) return
    hasShownChoice.current = true
    line.current?.scrollTo({ x: layout.x - FROM_EDGE, animated: false })
  }

  const chips = options.map((option) => (
    <View key={option} onLayout={scrolls && isChosen(option) ? showChoice : undefined}>
      <Chip
        radio={radio}
        look={radio && !scrolls ? 'solid' : 'soft'}
        label={textOf(option)}
        selected={isChosen(option)}
        disabled={disabled}
        onPress={() => onPress(option)}
      />
    </View>
  ))
  return (
    <Field label={label} hint={hint}>
      <View
        accessibilityRole={radio ? 'radiogroup' : undefined}
        // Cancels the padding of the page or card, so that the chips scroll from edge to edge.
        className={scrolls ? '-mx-4' : ''}
      >
        {scrolls ? (
          <ScrollView
            ref={line}
            horizontal
            showsHorizontalScrollIndicator={false}
            keyboardShouldPersistTaps="handled"
            contentContainerClassName="gap-2 px-4"
          >
            {chips}
          </ScrollView>
        ) : (
          <View className="flex-row flex-wrap gap-2">{chips}</View>
        )}
      </View>
    </Field>
  )
}

/**
 * Distance in points from the left edge to the chosen chip, once the row has scrolled to it. Keeps
 * part of the previous chip visible.
 */
const FROM_EDGE = 72
