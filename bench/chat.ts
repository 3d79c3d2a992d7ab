// Measures how fast a conversation opens, which must not depend on its length, and how soon a
// message arrives.
import { createDm, openAppAs, operator, signIn } from '@/e2e/members'

import { slowPage } from './slowPhone'

const READER = 'mika'
const LENGTHS = { dora: 50, rex: 5000 }
const WORDS = 5

export async function measureChat(print: (name: string, time: number) => void): Promise<void> {
  const reader = await signIn(READER)
  for (const [name, length] of Object.entries(LENGTHS)) {
    const speaker = await signIn(name)
    const room = await createDm(reader, speaker)
    const lines = Array.from({ length }, (_, n) => ({
      conversation_id: room,
      sender_id: speaker.user.id,
      body: `Line ${n + 1} of ${length}`,
    }))
    await operator().from('chat_messages').insert(lines).throwOnError()
    const { page, settled, timeFromTap, close } = await slowPage(
      await openAppAs(reader, 'about:blank'),
    )
    await page.goto('/messages')
    const row = page.getByText(`Line ${length} of ${length}`)
    await row.waitFor()
    await settled()
    const message = page.getByText(`Line ${length - 1} of ${length}`)
    print(`First message of ${length}`, await timeFromTap(row, message))

    if (length === LENGTHS.dora) {
      const other = await openAppAs(speaker, `/messages/${room}`)
      const field = other.page.getByRole('textbox')
      const times = []
      for (let n = 0; n < WORDS; n++) {
        await field.fill(`Word ${n}`)
        const sentAt = Date.now()
        await other.page.getByRole('button', { name: 'Send', exact: true }).click()
        await page.getByText(`Word ${n}`).last().waitFor()
        times.push(Date.now() - sentAt)
      }
      print('From sending to the other phone', times.sort((a, b) => a - b)[WORDS >> 1]!)
      await other.context.close()
    }
    await close()
  }
}
