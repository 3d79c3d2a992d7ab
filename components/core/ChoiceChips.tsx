import type { PropsWithChildren } from 'react'
import { ScrollView, View } from 'react-native'

import { Chip } from '@/components/core/Chip'
import { Field } from '@/components/core/Field'
import { useLiveText } from '@/lib/core/liveText'

interface ChipsProps<Value> {
  label?: string
  hint?: string | null
  /** In the order in which they are offered. */
  options: readonly Value[]
  /** What an option is called: `scaleLabel`, `countyLabel`, … */
  labelOf: (option: Value) => string
  /** One line that scrolls sideways, for long vocabularies; else they wrap. */
  scrolls?: boolean
  disabled?: boolean
}

type ChoiceProps<Value> = ChipsProps<Value> & { value: Value | null } & (
    | { clearable?: false; onChange: (value: Value) => void }
    /** A press on the chosen one takes the choice back. */
    | { clearable: true; onChange: (value: Value | null) => void }
  )

/** One choice among several. */
export function ChoiceChips<Value extends string | number>(props: ChoiceProps<Value>) {
  const { label, hint, options, value, scrolls = false, disabled } = props
  const textOf = useLiveText(props.labelOf)
  const choose = (option: Value) => {
    if (option !== value) props.onChange(option)
    else if (props.clearable) props.onChange(null)
  }
  return (
    <Field label={label} hint={hint}>
      <ChipLine scrolls={scrolls} radio>
        {options.map((option) => (
          <Chip
            key={option}
            radio
            look={scrolls ? 'soft' : 'solid'}
            label={textOf(option)}
            selected={option === value}
            disabled={disabled}
            onPress={() => choose(option)}
          />
        ))}
      </ChipLine>
    </Field>
  )
}

interface ManyProps<Value> extends ChipsProps<Value> {
  /** In the order in which they were chosen. */
  values: readonly Value[]
  onChange: (values: Value[]) => void
}

/** Any number of choices. */
export function ManyChips<Value extends string | number>({
  label,
  hint,
  options,
  labelOf,
  values,
  onChange,
  scrolls = false,
  disabled,
}: ManyProps<Value>) {
  const textOf = useLiveText(labelOf)
  const toggle = (option: Value) =>
    onChange(
      values.includes(option) ? values.filter((chosen) => chosen !== option) : [...values, option],
    )
  return (
    <Field label={label} hint={hint}>
      <ChipLine scrolls={scrolls}>
        {options.map((option) => (
          <Chip
            key={option}
            look="soft"
            label={textOf(option)}
            icon={values.includes(option) ? 'checkmark' : undefined}
            selected={values.includes(option)}
            disabled={disabled}
            onPress={() => toggle(option)}
          />
        ))}
      </ChipLine>
    </Field>
  )
}

interface ChipLineProps extends PropsWithChildren {
  scrolls: boolean
  radio?: boolean
}

function ChipLine({ scrolls, radio = false, children }: ChipLineProps) {
  const role = radio ? 'radiogroup' : undefined
  if (!scrolls) {
    return (
      <View accessibilityRole={role} className="flex-row flex-wrap gap-2">
        {children}
      </View>
    )
  }
  return (
    <ScrollView
      horizontal
      accessibilityRole={role}
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      // Out to the edges of the page or card, which stand 16 points from the label.
      className="-mx-4"
      contentContainerClassName="gap-2 px-4"
    >
      {children}
    </ScrollView>
  )
}
