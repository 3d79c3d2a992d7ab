import { QueryClientProvider, useQuery } from '@tanstack/react-query'
import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { Text } from 'react-native'

import { RetryLine } from '@/components/core/lists/ListFooter'
import { queryClient } from '@/lib/core/queryClient'
import { i18n } from '@/lib/core/texts/i18n'

test('whoever keeps tapping "Retry" gets the first response', async () => {
  const answers: ((text: string) => void)[] = []
  queryClient.setQueryData(['page'], 'old')
  function Page() {
    const { data, refetch } = useQuery({
      queryKey: ['page'],
      queryFn: () => new Promise<string>((resolve) => void answers.push(resolve)),
      gcTime: Infinity,
    })
    return (
      <>
        <Text>{data}</Text>
        <RetryLine onPress={refetch} />
      </>
    )
  }
  render(
    <QueryClientProvider client={queryClient}>
      <Page />
    </QueryClientProvider>,
  )
  const tap = () =>
    act(async () => void fireEvent.press(screen.getByText(i18n.t('common:action.retry'))))
  await tap()
  await tap()
  await act(async () => answers[0]!('new'))
  screen.getByText('new')

  await tap()
  await act(async () => answers[1]!('newer'))
  screen.getByText('newer')
})
