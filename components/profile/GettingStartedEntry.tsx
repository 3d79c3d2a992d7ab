import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Sheet } from '@/components/core/Sheet'
import { GettingStartedCard } from '@/components/feed/GettingStartedCard'
import { SuggestedFollows } from '@/components/feed/SuggestedFollows'

/** Opens the checklist for new members, which may have been closed on the home screen. */
export function GettingStartedEntry() {
  const { t } = useTranslation('feed')
  const [isOpen, setOpen] = useState(false)
  const [showsPeople, setShowsPeople] = useState(false)
  const close = () => setOpen(false)
  return (
    <View className="self-end px-2">
      <Button
        size="sm"
        variant="ghost"
        icon="flag-outline"
        label={t('gettingStarted.entry')}
        onPress={() => setOpen(true)}
      />
      <Sheet visible={isOpen} onClose={close} title={t('gettingStarted.entry')}>
        <GettingStartedCard
          forceVisible
          onGoFollow={() => setShowsPeople(true)}
          onNavigate={close}
        />
        {showsPeople && <SuggestedFollows onNavigate={close} />}
      </Sheet>
    </View>
  )
}
