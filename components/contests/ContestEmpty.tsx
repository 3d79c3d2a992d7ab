import { View } from 'react-native'

import { ContestArt } from '@/components/contests/ContestArt'
import { ContestCard } from '@/components/contests/ContestBoxes'
import { ContestLink } from '@/components/contests/ContestButtons'
import { Heading, Muted } from '@/components/contests/ContestText'

interface ContestEmptyProps {
  title: string
  hint?: string
  action?: { label: string; onPress: () => void }
}

/** Stands in for a contest, so that `ContestArt` draws a cover. */
const NO_CONTEST = { id: 'empty', cover_path: null }

export const ContestEmpty = ({ title, hint, action }: ContestEmptyProps) => (
  <ContestCard style={{ padding: 0, overflow: 'hidden' }}>
    <ContestArt contest={NO_CONTEST} style={{ height: 120 }} />
    <View style={{ gap: 6, padding: 18 }}>
      <Heading text={title} size={20} />
      {!!hint && <Muted>{hint}</Muted>}
      {action && <ContestLink hasArrow {...action} />}
    </View>
  </ContestCard>
)
