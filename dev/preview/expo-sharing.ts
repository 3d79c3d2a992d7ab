import { showDialog } from './dialog'

export async function isAvailableAsync(): Promise<boolean> {
  return true
}

/** Offers the file as a download. */
export function shareAsync(url: string, options?: { dialogTitle?: string }): Promise<void> {
  return new Promise((resolve) => {
    showDialog({
      title: options?.dialogTitle ?? 'Share',
      buttons: [
        {
          text: 'Save',
          onPress: () => {
            const link = document.createElement('a')
            link.href = url
            link.download = url.split('/').pop() ?? 'file'
            link.click()
            resolve()
          },
        },
      ],
      onDismiss: resolve,
    })
  })
}
