import { QueryClientProvider } from '@tanstack/react-query'
import { Stack } from 'expo-router'
import { Fragment, useEffect, useState } from 'react'
import { ActivityIndicator } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'
import { SafeAreaProvider } from 'react-native-safe-area-context'

import { feed, queryClient, supabase } from '../parts/backend'
import { Libraries } from '../parts/Libraries'

/** Without the libraries, the shell shows how long React Native alone takes. */
const Frame = process.env.EXPO_PUBLIC_LIBRARIES ? Libraries : Fragment

/** Starts with the same libraries and chain of requests as the app, and does nothing else. */
export default function Root() {
  const [isReady, setReady] = useState(false)
  useEffect(() => {
    void supabase.auth.getSession().then(async () => {
      void queryClient.prefetchQuery(feed)
      await supabase.rpc('get_my_profile').single()
      setReady(true)
    })
  }, [])
  if (!isReady) return <ActivityIndicator />
  return (
    <GestureHandlerRootView style={{ flex: 1 }}>
      <SafeAreaProvider>
        <QueryClientProvider client={queryClient}>
          <Frame>
            <Stack screenOptions={{ headerShown: false }} />
          </Frame>
        </QueryClientProvider>
      </SafeAreaProvider>
    </GestureHandlerRootView>
  )
}
