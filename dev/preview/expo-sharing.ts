import { showDialog } from './dialog'

interface SharedItem {
  value: string
  shareType: string
}

let taken = false

/** Simulates a share from another app with the URL that opened the page: `?shared=[{…}]`. */
export function getSharedPayloads(): SharedItem[] {
  const opened = performance.getEntriesByType('navigation')[0]?.name
  const shared = !taken && opened && new URL(opened).searchParams.get('shared')
  return shared ? JSON.parse(shared) : []
}

export function clearSharedPayloads(): void {
  taken = true
}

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
