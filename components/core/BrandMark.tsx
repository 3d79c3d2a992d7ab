import Svg, { Path } from 'react-native-svg'

const SIDE = 136.38

/** A display cabinet: the frame with its drawer, the figure that stands in it, and the edge. */
const SHAPES = [
  'M35 8H101.38A27 27 0 0 1 128.38 35V101.38A27 27 0 0 1 101.38 128.38H35A27 27 0 0 1 8 101.38V35A27 27 0 0 1 35 8ZM37 20A16 16 0 0 0 21 36V93H115.38V36A16 16 0 0 0 99.38 20ZM50 105A5.5 5.5 0 0 0 50 116H86.38A5.5 5.5 0 0 0 86.38 105Z',
  'M63 25H74L77.5 30L75 38L71 41H66L62 38L59.5 30Z',
  'M53 44H79L94 26.5L101.5 32L83.5 55L79.5 64H58L55.5 55L48 69.5L39.5 66Z',
  'M57 67.5H67.2L63 93H48.5Z',
  'M70.2 67.5H80.5L90.5 93H76Z',
  'M33 0H103.38A33 33 0 0 1 136.38 33V103.38A33 33 0 0 1 103.38 136.38H33A33 33 0 0 1 0 103.38V33A33 33 0 0 1 33 0ZM33 2A31 31 0 0 0 2 33V103.38A31 31 0 0 0 33 134.38H103.38A31 31 0 0 0 134.38 103.38V33A31 31 0 0 0 103.38 2Z',
]

interface BrandMarkProps {
  size?: number
  color?: string
}

/** The product's emblem; it stands beside the wordmark. */
export function BrandMark({ size = 22, color = '#6c5ce7' }: BrandMarkProps) {
  return (
    <Svg
      accessibilityRole="image"
      accessibilityLabel="雲櫃手記"
      width={size}
      height={size}
      viewBox={`0 0 ${SIDE} ${SIDE}`}
    >
      {SHAPES.map((outline) => (
        <Path key={outline} d={outline} fill={color} fillRule="evenodd" />
      ))}
    </Svg>
  )
}
