import { render, screen } from '@testing-library/react-native'
import { Text, View } from 'react-native'

import { DarkModal } from '@/components/core/DarkModal'
import { Sheet } from '@/components/core/Sheet'
import '@/lib/core/texts/i18n'

const content = <Text>here</Text>
const sheet = (
  <Sheet visible action={null} onClose={() => {}}>
    {content}
  </Sheet>
)
const viewer = <DarkModal visible>{content}</DarkModal>

test.each([
  ['sheet', sheet],
  ['viewer', viewer],
])('a drag in a %s does not move the screen behind it', async (_, dialog) => {
  const swipeBack = jest.fn(() => true)
  render(<View onMoveShouldSetResponder={swipeBack}>{dialog}</View>)
  // As React Native does, ask every view around the finger, across the border of the window.
  let isStopped = false
  const event = { stopPropagation: () => (isStopped = true) }
  let view = (await screen.findByText('here')).parent
  for (; view && !isStopped; view = view.parent) view.props.onMoveShouldSetResponder?.(event)
  expect(swipeBack).not.toHaveBeenCalled()
})
