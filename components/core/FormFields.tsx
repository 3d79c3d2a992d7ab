import { useEffect, type PropsWithChildren } from 'react'
import { Keyboard, View } from 'react-native'

interface FormFieldsProps extends PropsWithChildren {
  /** The form is on its way, or may have arrived: what it says stays as it was sent. */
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
      // Screen readers press buttons also where touches don't reach.
      importantForAccessibility={locked ? 'no-hide-descendants' : 'auto'}
      className={`${className} ${locked ? 'opacity-50' : ''}`}
    >
      {children}
    </View>
  )
}
