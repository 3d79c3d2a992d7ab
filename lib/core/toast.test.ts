import { subscribeToast, toast, type Toast } from '@/lib/core/toast'

test('toasts are numbered, and reach all current listeners in order', () => {
  const received: string[] = []
  const note = (who: string) => (sent: Toast) => received.push(`${who}${sent.id}${sent.type}`)
  toast('nobody listens yet')
  let addLater = true
  const stopFirst = subscribeToast((sent) => {
    note('a')(sent)
    if (addLater) subscribeToast(note('c'))
    addLater = false
  })
  subscribeToast(note('b'))
  toast('to both')
  stopFirst()
  toast('to the others', 'error')
  expect(received).toEqual(['a2success', 'b2success', 'b3error', 'c3error'])
})
