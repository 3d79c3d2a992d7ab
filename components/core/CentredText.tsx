import { Text, type TextProps } from 'react-native'

/** A sentence in the middle, in lines of about the same length: no last word stands alone. */
export const CentredText = ({ className = '', ...text }: TextProps) => (
  <Text
    textBreakStrategy="balanced"
    {...text}
    className={`text-center web:text-balance ${className}`}
  />
)
