// Sends the queued pushes to the members' phones. The scheduler calls it with a secret key.
import texts from '@/locales/zh-Hant/notifications.json' with { type: 'json' }
import { sendPushes } from '@/supabase/functions/send-push/sendPushes'

/** The part of the Deno runtime that this function uses. */
declare const Deno: {
  env: { get(name: string): string | undefined }
  serve(handler: (request: Request) => Promise<Response>): void
}

const url = Deno.env.get('SUPABASE_URL')
/** The project's secret keys, and the service key that older projects have instead. */
const keys = [
  ...Object.values(JSON.parse(Deno.env.get('SUPABASE_SECRET_KEYS') ?? '{}')),
  Deno.env.get('SUPABASE_SERVICE_ROLE_KEY'),
]

async function call(key: string, procedure: string, args: object): Promise<Response> {
  const response = await fetch(`${url}/rest/v1/rpc/${procedure}`, {
    method: 'POST',
    headers: { apikey: key, Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(args),
  })
  if (!response.ok) throw new Error(`${procedure}: ${response.status} ${await response.text()}`)
  return response
}

Deno.serve(async (request) => {
  const key = request.headers.get('apikey')
  if (!key || !keys.includes(key)) return new Response(null, { status: 401 })
  const queue = {
    take: async (limit: number) => (await call(key, 'take_pushes', { p_limit: limit })).json(),
    settle: async (ids: number[], missed: Record<string, string[]>, gone: string[]) => {
      await call(key, 'settle_pushes', { p_ids: ids, p_missed: missed, p_gone_tokens: gone })
    },
  }
  return Response.json({ taken: await sendPushes(queue, texts) })
})
