import { View } from 'react-native'

import { Avatar } from '@/components/core/Avatar'
import { BrandMark } from '@/components/core/BrandMark'
import { BrandWordmark } from '@/components/core/BrandWordmark'
import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { EmptyState } from '@/components/core/EmptyState'
import { LanguageSwitcher } from '@/components/core/LanguageSwitcher'
import { ListRow } from '@/components/core/ListRow'
import { ScreenHeader } from '@/components/core/ScreenHeader'
import { FeedSkeleton, GridSkeleton, ListSkeleton } from '@/components/core/Skeleton'
import { Spinner } from '@/components/core/Spinner'
import { useThemeColors } from '@/lib/core/theme'

import { Row, Section } from './Section'

const nothing = () => {}
const NAMES = ['mika', '小明', '🇹🇼 台灣', 'élan', 'ゆうき', 'ßeta', '𠮷野', '  zero']

export function Content() {
  const { accent } = useThemeColors()
  return (
    <>
      <Section title="Brand">
        <Row>
          <BrandMark size={32} color={accent} />
          <BrandWordmark height={24} color={accent} />
        </Row>
        <LanguageSwitcher />
      </Section>

      <Section title="Avatars">
        <Row>
          {NAMES.map((name) => (
            <Avatar key={name} size={48} name={name} />
          ))}
        </Row>
        <Row>
          <Avatar size={24} name="small" />
          <Avatar size={72} name="Large" />
          <Avatar size={48} kind="group" name="Kaiju club" />
          <Avatar size={48} kind="deleted" name="玩家" />
          <Avatar size={48} path="missing.jpg" name="Fallback" />
        </Row>
      </Section>

      <Section title="Cards and rows">
        <Card className="">
          <ListRow title="語言" subtitle="繁體中文" icon="language" onPress={nothing} divider />
          <ListRow
            left={<Avatar size={40} name="Mika" />}
            title="A collector with a display name that runs well over one line of the list"
            subtitle="@mika_toybox"
            right={<Button label="追蹤" size="sm" onPress={nothing} />}
            divider
          />
          <ListRow title="Unavailable" icon="cube-outline" disabled onPress={nothing} divider />
          <ListRow title="刪除帳號" icon="trash-outline" destructive onPress={nothing} />
        </Card>
      </Section>

      <Section title="Header">
        <View className="overflow-hidden rounded-2xl border border-line">
          <ScreenHeader
            title="限定版超合金魂のオークションとコレクション"
            right={<Button label="儲存" variant="ghost" onPress={nothing} />}
          />
        </View>
      </Section>

      <Section title="Loading and empty states">
        <Row>
          <Spinner />
          <Spinner size="large" />
        </Row>
        <Card className="">
          <EmptyState
            emoji="📦"
            title="收藏櫃還是空的"
            hint="把你的第一件模型放進來，之後就能統計、分享與交易。"
            action={<Button label="新增收藏" icon="add" onPress={nothing} />}
          />
        </Card>
        <Card className="">
          <ListSkeleton count={3} />
        </Card>
        <GridSkeleton count={3} cellWidth={104} />
        <Card className="py-4">
          <FeedSkeleton count={1} />
        </Card>
      </Section>
    </>
  )
}
