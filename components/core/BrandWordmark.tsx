import Svg, { G, Path } from 'react-native-svg'

const WIDTH = 132.38
const HEIGHT = 31.63
/** From the left edge of one character to that of the next. */
const ADVANCE = 34.127

/** 雲, 櫃, 手 and 記, drawn with one stroke width. */
const CHARACTERS = [
  'M4 2.2H26M1.6 12.6V7.2H28.4V12.6M15 2.2V14.4M6.8 10.6H11.4M6.8 14.2H11.4M18.6 10.6H23.2M18.6 14.2H23.2M5.5 18.6H24.5M1.2 23.2H28.8M13 23.2L7.4 29.4H22.6M20.6 25.6L25.4 30.4',
  'M0 8.4H10.4M5.4 1.2V30.4M5.2 9.6L0.8 18.4M6 11.4L10.2 16.4M29.6 2.2H13.4V29.4H29.8M17.4 5.9H27.6V9.7H17.4ZM22.5 4V13M16 13H29M17.8 16.2H27.2V23.6H17.8ZM17.8 19.9H27.2M20.2 23.6L17 26.6M24.8 23.6L28 26.6',
  'M25.6 2.2L4.6 4.6M4.4 11.4H25.6M1.2 18.8H28.8M15 3.6V26.4Q15 29.4 12 29.4H8.4',
  'M4 2.2H9.8M0.6 7.4H13.2M2 12.2H11.8M2 17H11.8M2.6 21.8H11.2V29.4H2.6ZM16.2 3.4H28V14.6H17.4V26Q17.4 29.4 20.8 29.4H25.6Q28.8 29.4 28.8 26.2V22.8',
]

interface BrandWordmarkProps {
  height?: number
  color?: string
}

/** The product's name as it is drawn everywhere. */
export function BrandWordmark({ height = 19, color = '#6c5ce7' }: BrandWordmarkProps) {
  return (
    <Svg
      accessibilityRole="image"
      accessibilityLabel="雲櫃手記"
      width={(height * WIDTH) / HEIGHT}
      height={height}
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      fill="none"
    >
      <G stroke={color} strokeWidth={2.2} strokeLinecap="round" strokeLinejoin="round">
        {CHARACTERS.map((strokes, index) => (
          <Path key={strokes} transform={`translate(${index * ADVANCE} 0)`} d={strokes} />
        ))}
      </G>
    </Svg>
  )
}
