import { useNavigation, useRoute } from 'expo-router'
import { StackActions } from 'expo-router/react-navigation'

/**
 * Puts another screen in the place of the one that calls this, wherever that stands by then: after a
 * long upload, the member may be somewhere else. Nothing happens when it is gone. Takes the name of
 * the route's file: `market/index`.
 */
export function useReplaceScreen() {
  const navigation = useNavigation()
  const { key } = useRoute()
  return (name: string, params?: object) => {
    const state = navigation.getState()
    if (!state?.routes.some((route) => route.key === key)) return
    navigation.dispatch({ ...StackActions.replace(name, params), source: key, target: state.key })
  }
}
