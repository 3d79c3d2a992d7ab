import { useNavigation, useRoute } from 'expo-router'
import { StackActions } from 'expo-router/react-navigation'

/**
 * Puts another screen in the place of the one that calls this, wherever that stands by then: after a
 * long upload, the member may be somewhere else. Nothing happens when it is gone; when that other
 * screen is the one below, this one just closes. Takes the name of the route's file: `market/index`.
 */
export function useReplaceScreen() {
  const navigation = useNavigation()
  const { key } = useRoute()
  return (name: string, params: Record<string, string> = {}) => {
    const state = navigation.getState()
    const index = state?.routes.findIndex((route) => route.key === key) ?? -1
    if (!state || index < 0) return
    const below = state.routes[index - 1]
    const shown = below?.params as Record<string, unknown> | undefined
    const isBelow =
      below?.name === name &&
      Object.entries(params).every(([param, value]) => shown?.[param] === value)
    const action = isBelow ? StackActions.pop() : StackActions.replace(name, params)
    navigation.dispatch({ ...action, source: key, target: state.key })
  }
}
