import { useEffect, type PropsWithChildren } from 'react'
import { Keyboard, View } from 'react-native'

interface FormFieldsProps extends PropsWithChildren {
  /** True while the form is being sent or may have been stored: it must stay as it was sent. */
  locked: boolean
  className?: string
}

/** All fields of a form, to be locked together. */
export function FormFields({ locked, className = 'gap-5', children }: FormFieldsProps) {
  useEffect(() => {
    if (locked) Keyboard.dismiss()
  }, [locked])
  return (
    <View
      pointerEvents={locked ? 'none' : 'auto'}
      // `pointerEvents` doesn't keep screen readers from pressing buttons.
      importantForAccessibility={locked ? 'no-hide-descendants' : 'auto'}
      className={`${className} ${locked ? 'opacity-50' : ''}`}
    >
      {children}
    </View>
  )
}
