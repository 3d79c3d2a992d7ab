import { inOrder } from '@/lib/core/inOrder'

test('tasks with the same key run one after another, even after a failed one', async () => {
  const log: string[] = []
  const task = (name: string, wait: number) => async () => {
    log.push(`${name} begins`)
    await new Promise((resolve) => setTimeout(resolve, wait))
    log.push(`${name} ends`)
    if (name === 'first') throw new Error('Refused')
    return name
  }
  const first = inOrder('pins', task('first', 20))
  const second = inOrder('pins', task('second', 0))
  await inOrder('other', async () => log.push('other'))

  await expect(first).rejects.toThrow('Refused')
  await expect(second).resolves.toBe('second')
  expect(log).toEqual(['first begins', 'other', 'first ends', 'second begins', 'second ends'])
})
