import { useCallback, useEffect, useRef, useState } from 'react'

import { showFailure } from '@/lib/core/alerts'
import type { Database } from '@/lib/core/backend/database.types'
import type { PublicBucket } from '@/lib/core/images/imageAddresses'
import { isLostReply, withUploads, type Reply, type Submission } from '@/lib/core/images/uploads'
import { requireMember } from '@/lib/core/session/session'
import { UserFacingError } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

type Procedures = Database['public']['Functions']
/** What a procedure of the backend takes. */
export type CallOf<Name extends keyof Procedures> = Procedures[Name]['Args']

/** What went out without an answer, as it went out. Drafts keep it with their form. */
export interface Unanswered<Call> {
  call: Call
  /** Where its pictures lie. */
  paths: readonly string[]
}

export interface FormKind<Form, Call, Stored> {
  /** Where its pictures go, when it has any. */
  bucket?: PublicBucket
  /** Uploads the pictures and words the call. */
  prepare: (
    form: Form,
    upload: Submission['upload'],
    onProgress: (text: string) => void,
  ) => Promise<Call>
  /** Makes the call; made again, it has to answer what it stored the first time. */
  store: (call: Call, uid: string) => Reply<Stored | null>
}

/**
 * Stores what a form says once, however often it is sent and whatever becomes of the answers. While
 * nobody knows whether an attempt arrived, only that same attempt goes out again: so nothing is
 * stored twice, and nothing is reported as stored that isn't.
 */
export function formSender<Form, Call, Stored>(kind: FormKind<Form, Call, Stored>) {
  let unanswered: Unanswered<Call> | undefined

  async function attempt(form: Form, uid: string, onProgress: (text: string) => void) {
    const earlier = unanswered
    let sent = earlier
    try {
      const stored = await withUploads(
        kind.bucket ?? null,
        uid,
        async ({ upload, send, paths }) => {
          sent ??= { call: await kind.prepare(form, upload, onProgress), paths }
          return send(kind.store(sent.call, uid))
        },
        { earlierPaths: earlier?.paths, checkpoint: () => requireMember(uid) },
      )
      unanswered = undefined
      return stored as Stored
    } catch (error) {
      unanswered = isLostReply(error) ? sent : undefined
      throw error
    }
  }

  return {
    unanswered: () => unanswered,
    restore: (earlier: Unanswered<Call> | undefined) => {
      unanswered = earlier
    },
    async send(form: Form, uid: string, onProgress: (text: string) => void = () => {}) {
      try {
        return await attempt(form, uid, onProgress)
      } catch (error) {
        if (!unanswered) throw error
        // Perhaps only the answer was lost: asking again tells.
        return attempt(form, uid, onProgress)
      }
    },
  }
}

/** Tells why a form wasn't stored. One whose fate is unknown says so itself, beside its button. */
export const showSendingFailure: typeof showFailure = (title, error, known) => {
  if (!isLostReply(error)) showFailure(title, error, known)
}

/**
 * Gives what to call after a lost answer. The form says so beside its button; when it was left
 * meanwhile, this throws what an alert can say instead.
 */
export function useAssertStillOpen() {
  const isOpen = useRef(false)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])
  return useCallback(() => {
    if (!isOpen.current) throw new UserFacingError(i18n.t('common:error.leftUnanswered'))
  }, [])
}

/** The sender of an open form, with what its screen shows of it. */
export function useFormSender<Form, Call, Stored>(kind: FormKind<Form, Call, Stored>) {
  const [sender] = useState(() => formSender(kind))
  const [unanswered, setUnanswered] = useState<Unanswered<Call>>()
  const [progress, setProgress] = useState('')
  const assertStillOpen = useAssertStillOpen()
  return {
    progress,
    /** Until it is answered, the form can only be sent again as it was. */
    unanswered,
    restore: (earlier: Unanswered<Call> | undefined) => {
      sender.restore(earlier)
      setUnanswered(earlier)
    },
    async send(form: Form, uid: string): Promise<Stored> {
      try {
        return await sender.send(form, uid, setProgress)
      } catch (error) {
        if (isLostReply(error)) assertStillOpen()
        throw error
      } finally {
        setProgress('')
        setUnanswered(sender.unanswered())
      }
    },
  }
}
