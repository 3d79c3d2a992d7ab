import { Text, type TextProps } from 'react-native'

/** Centred text whose lines are about equally long, so that no single word is left at the end. */
export const CentredText = ({ className = '', ...text }: TextProps) => (
  <Text
    textBreakStrategy="balanced"
    {...text}
    className={`text-center web:text-balance ${className}`}
  />
)
