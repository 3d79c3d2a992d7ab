import type { SyntheticEvent } from 'react'
import { Image as PlainImage, type ImageProps } from 'react-native-svg'

export * from 'react-native-svg'
export { default } from 'react-native-svg'

async function dataOf(address: string): Promise<string> {
  const file = await (await fetch(address)).blob()
  return new Promise((resolve) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.readAsDataURL(file)
  })
}

/** Embeds the image as a `data:` URL: browsers omit external images when they capture an SVG. */
export function Image({ onLoad, ...image }: ImageProps) {
  async function embed(event: SyntheticEvent<SVGImageElement>) {
    const element = event.currentTarget
    const address = element.href.baseVal
    // Setting `href` loads the image again, which calls this function a second time.
    if (address.startsWith('data:')) onLoad?.(event as never)
    else element.setAttribute('href', await dataOf(address))
  }
  return <PlainImage {...image} onLoad={embed as unknown as ImageProps['onLoad']} />
}
