import { createContext } from 'react'

/** How far the screens have moved down in the window, to make room for a notice above them. */
export const ScreenTop = createContext(0)
