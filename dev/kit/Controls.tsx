import { useState } from 'react'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Chip } from '@/components/core/Chip'
import { IconButton } from '@/components/core/IconButton'
import { SegmentedControl } from '@/components/core/SegmentedControl'
import { TextField } from '@/components/core/TextField'

import { Row, Section } from './Section'

const nothing = () => {}
const VARIANTS = ['primary', 'secondary', 'ghost', 'danger', 'dangerGhost'] as const
const VIEWS = [
  { value: 'owned', label: '已入手' },
  { value: 'preordered', label: '予約中のもの', badge: '3' },
  { value: 'wanted', label: 'On my wish list' },
] as const

export function Controls() {
  const [view, setView] = useState<(typeof VIEWS)[number]['value']>('owned')
  const [chosen, setChosen] = useState('1/12')
  const [liked, setLiked] = useState(true)
  return (
    <>
      <Section title="Buttons">
        {VARIANTS.map((variant) => (
          <Row key={variant}>
            <Button label="發布" variant={variant} onPress={nothing} />
            <Button label="Sending…" variant={variant} loading onPress={nothing} />
            <Button label="保存" variant={variant} disabled onPress={nothing} />
          </Row>
        ))}
        <Row>
          <Button label="Small" size="sm" icon="add" onPress={nothing} />
          <Button label="Medium" icon="camera-outline" onPress={nothing} />
          <Button label="Large" size="lg" icon="sparkles" onPress={nothing} />
        </Row>
        <Button
          label="利用規約とコミュニティガイドラインに同意して、コレクションの記録を始める"
          onPress={nothing}
        />
        <Row>
          <IconButton icon="search" label="Search" onPress={nothing} />
          <IconButton icon="notifications-outline" label="Notifications" dot onPress={nothing} />
          <IconButton
            icon={liked ? 'heart' : 'heart-outline'}
            iconClassName={liked ? 'text-heart' : 'text-muted'}
            label="Like"
            selected={liked}
            onPress={() => setLiked(!liked)}
          />
          <IconButton icon="trash-outline" label="Delete" disabled onPress={nothing} />
        </Row>
      </Section>

      <Section title="Choices">
        <SegmentedControl options={VIEWS} value={view} onChange={setView} />
        <Row>
          {['1/6', '1/12', '1/144', '無比例'].map((scale) => (
            <Chip
              key={scale}
              label={scale}
              radio
              selected={scale === chosen}
              onPress={() => setChosen(scale)}
            />
          ))}
          <Chip label="Disabled" disabled onPress={nothing} />
        </Row>
        <Row>
          <Chip label="可議價" look="soft" selected onPress={nothing} />
          <Chip label="With photos" look="soft" icon="image-outline" onPress={nothing} />
          <Chip label="Medium" size="md" selected icon="checkmark" onPress={nothing} />
        </Row>
      </Section>

      <Section title="Fields">
        <View className="gap-4">
          <TextField label="標題" placeholder="想找什麼模型？" hint="最多 60 個字" />
          <TextField icon="search" placeholder="Search catalog, characters, brands…" />
          <TextField
            label="Price"
            defaultValue="12,800,000"
            keyboardType="number-pad"
            error="The price must be between NT$1 and NT$9,999,999."
          />
          <TextField label="説明" placeholder="状態や付属品について" multiline />
          <TextField label="Username" defaultValue="mika_toybox" editable={false} />
        </View>
      </Section>
    </>
  )
}
