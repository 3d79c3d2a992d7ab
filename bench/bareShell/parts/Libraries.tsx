import Ionicons from '@expo/vector-icons/Ionicons'
import { loadAsync } from 'expo-font'
import { createInstance } from 'i18next'
import { useColorScheme } from 'nativewind'
import { useEffect, type PropsWithChildren } from 'react'
import { initReactI18next, useTranslation } from 'react-i18next'
import { Text } from 'react-native'
import Animated, { useAnimatedStyle, useSharedValue } from 'react-native-reanimated'
import Svg, { Path } from 'react-native-svg'
import { create } from 'zustand'

void createInstance()
  .use(initReactI18next)
  .init({
    lng: 'en',
    defaultNS: 'common',
    resources: { en: { common: { action: { back: 'Back' } } } },
  })

const useOffset = create(() => 0)

/** A header that uses, once each, the libraries that the app needs at every start. */
export function Libraries({ children }: PropsWithChildren) {
  const { t } = useTranslation()
  const { colorScheme } = useColorScheme()
  const offset = useSharedValue(useOffset())
  const slide = useAnimatedStyle(() => ({ transform: [{ translateY: offset.get() }] }))
  useEffect(() => void loadAsync(Ionicons.font), [])
  return (
    <>
      <Animated.View style={slide}>
        <Svg width={8} height={8}>
          <Path d="M0 0h8v8z" fill={colorScheme === 'dark' ? 'white' : 'black'} />
        </Svg>
        <Text>{t('action.back')}</Text>
      </Animated.View>
      {children}
    </>
  )
}
