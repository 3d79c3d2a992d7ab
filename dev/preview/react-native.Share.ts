import { showDialog } from './dialog'

/** The system share sheet as a dialog that shows what would be shared. */
const Share = {
  sharedAction: 'sharedAction',
  dismissedAction: 'dismissedAction',
  share({ title, message, url }: { title?: string; message?: string; url?: string }) {
    return new Promise<{ action: string }>((resolve) => {
      const text = [message, url].filter(Boolean).join('\n')
      showDialog({
        title: title ?? 'Share',
        message: text,
        buttons: [
          {
            text: 'Copy',
            onPress: () => {
              void navigator.clipboard?.writeText(text)
              resolve({ action: Share.sharedAction })
            },
          },
        ],
        onDismiss: () => resolve({ action: Share.dismissedAction }),
      })
    })
  },
}

export default Share
