/*
 * Keeps the codes that would be mailed in memory and shows them on a web page and as JSON.
 * `deliverCode` puts each mail at the front of its backend's list, and the routes read the same
 * list, so the newest mail comes first everywhere. The lists are not stored, so they end with the
 * process.
 */
import { Hono } from 'hono'
import { html } from 'hono/html'

import type { Backend } from './server'

interface Mail {
  email: string
  subject: string
  code: string
  sentAt: string
}

const MAX_MAILS = 50

/**
 * One list per backend, so several in one process don't see each other's mails. The weak key lets
 * a list go together with its backend.
 */
const mailboxes = new WeakMap<Backend, Mail[]>()

/**
 * Returns the stored array itself, not a copy: `deliverCode` relies on changing it in place.
 */
function mailsOf(backend: Backend): Mail[] {
  const mails = mailboxes.get(backend) ?? []
  mailboxes.set(backend, mails)
  return mails
}

/** Takes the place of a mail server: the code shows on the console and on the mailbox page. */
export function deliverCode(backend: Backend, email: string, subject: string, code: string) {
  const mails = mailsOf(backend)
  mails.unshift({ email, subject, code, sentAt: new Date().toISOString() })
  // Cuts off the oldest mail: 51 entries become 50. `Math.min` matters for short lists, since
  // setting the length of 3 entries to 50 would pad them with holes.
  mails.length = Math.min(mails.length, MAX_MAILS)
  console.log(`Mail to ${email}: ${subject} ${code}`)
}

export function mailboxRoutes(backend: Backend): Hono {
  const routes = new Hono()

  routes.get('/', (c) => c.html(page(mailsOf(backend))))

  routes.get('/latest', (c) => {
    const email = c.req.query('email')?.toLowerCase()
    // Without an address, the first and so newest mail of anybody matches. With one, it is the
    // newest to that address, whatever the case of its letters.
    const mail = mailsOf(backend).find((each) => !email || each.email.toLowerCase() === email)
    return mail ? c.json(mail) : c.json({ message: 'No mail for this address' }, 404)
  })

  return routes
}

/**
 * The page's script fetches the page again every two seconds and swaps the children of `main` only
 * if the text differs from the last reply. The click listener sits on `main` itself, so it
 * survives the swap and also serves new buttons.
 */
const page = (mails: Mail[]) =>
  html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>Mailbox</title>
        <style>
          :root {
            color-scheme: light dark;
            font: 16px/1.5 system-ui;
          }
          body {
            max-width: 34rem;
            margin: 3rem auto;
            padding: 0 1rem;
          }
          article {
            display: flex;
            flex-wrap: wrap;
            align-items: center;
            gap: 0.25rem 1rem;
            padding: 1rem 0;
            border-top: 1px solid #8884;
          }
          p {
            flex: 1 1 15rem;
            margin: 0;
            overflow-wrap: anywhere;
          }
          small {
            display: block;
            opacity: 0.7;
          }
          code {
            font-size: 1.75rem;
            letter-spacing: 0.1em;
          }
          button {
            font: inherit;
            margin-left: auto;
            padding: 0.3rem 0.8rem;
          }
        </style>
      </head>
      <body>
        <h1>Mailbox</h1>
        <main>
          ${mails.length ? mails.map(entry) : html`<p>No mails yet. Codes appear here.</p>`}
        </main>
        <script>
          const main = document.querySelector('main')
          main.addEventListener('click', async ({ target }) => {
            if (!target.dataset.code) return
            await navigator.clipboard.writeText(target.dataset.code)
            target.textContent = 'Copied'
          })
          let shown
          setInterval(async () => {
            const reply = await fetch(location.href).catch(() => null)
            if (!reply?.ok) return
            const text = await reply.text()
            if (text !== shown) {
              const next = new DOMParser().parseFromString(text, 'text/html')
              main.replaceChildren(...next.querySelector('main').children)
            }
            shown = text
          }, 2000)
        </script>
      </body>
    </html>`

/**
 * The script copies the code from `data-code`, so the button has to keep that attribute. The time
 * is formatted on the server, in the server's time zone.
 */
const entry = (mail: Mail) =>
  html`<article>
    <p>
      ${mail.email}<small
        >${mail.subject}, ${new Date(mail.sentAt).toLocaleTimeString('en-GB')}</small
      >
    </p>
    <code>${mail.code}</code>
    <button data-code="${mail.code}">Copy</button>
  </article>`
