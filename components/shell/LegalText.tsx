import type { PropsWithChildren } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import { Linking, Text } from 'react-native'

interface LegalTextProps {
  text: 'signIn.consent' | 'onboarding.agree' | 'reconsent.agree'
  /** The URLs of the linked documents. */
  documents: { terms: string; privacy: string }
  age?: number
}

/** A sentence with links to the terms and the privacy policy. Must be inside a `Text`. */
export function LegalText({ text, documents, age }: LegalTextProps) {
  const { t } = useTranslation('auth')
  return (
    <Trans
      t={t}
      i18nKey={text}
      values={{ age }}
      components={{
        terms: <DocumentLink url={documents.terms} />,
        privacy: <DocumentLink url={documents.privacy} />,
      }}
    />
  )
}

function DocumentLink({ url, children }: PropsWithChildren<{ url: string }>) {
  return (
    <Text
      accessibilityRole="link"
      onPress={() => openDocument(url)}
      className="font-bold text-accent"
    >
      {children}
    </Text>
  )
}

/** Opens a document in the system's browser. */
export const openDocument = (url: string) => void Linking.openURL(url).catch(() => {})
