import { useState } from 'react'

import { CategoryPicker } from '@/components/core/CategoryPicker'

import { Section } from './Section'

export function Categories() {
  const [selected, setSelected] = useState(['joytoy', 'gunpla'])
  const select = (code: string) =>
    setSelected((codes) =>
      codes.includes(code) ? codes.filter((other) => other !== code) : [...codes, code],
    )
  const shared = { selected, onSelect: select }
  return (
    <Section title="Category picker">
      <CategoryPicker {...shared} pinned={['gunpla', 'figma']} selectedRow />
      <CategoryPicker {...shared} variant="accentSoft" maxHeight={140} />
      <CategoryPicker {...shared} variant="color" maxHeight={140} />
      <CategoryPicker {...shared} size="md" checkmark maxHeight={140} />
      <CategoryPicker {...shared} collapsible />
      <CategoryPicker {...shared} disabled maxHeight={90} />
    </Section>
  )
}
