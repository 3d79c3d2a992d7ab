// Sends the queued pushes to the members' phones. The scheduler calls it with the service key.
import texts from '@/locales/zh-Hant/notifications.json' with { type: 'json' }
import { sendPushes } from '@/supabase/functions/send-push/sendPushes'

/** What this function uses of the runtime that it is deployed to. */
declare const Deno: {
  env: { get(name: string): string | undefined }
  serve(handler: (request: Request) => Promise<Response>): void
}

const url = Deno.env.get('SUPABASE_URL')
const key = Deno.env.get('SUPABASE_SERVICE_ROLE_KEY')

async function call(procedure: string, args: object): Promise<Response> {
  const response = await fetch(`${url}/rest/v1/rpc/${procedure}`, {
    method: 'POST',
    headers: { apikey: key!, Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(args),
  })
  if (!response.ok) throw new Error(`${procedure}: ${response.status} ${await response.text()}`)
  return response
}

Deno.serve(async (request) => {
  if (!key || request.headers.get('Authorization') !== `Bearer ${key}`) {
    return new Response(null, { status: 401 })
  }
  const queue = {
    take: async (limit: number) => (await call('take_pushes', { p_limit: limit })).json(),
    settle: async (ids: number[], missed: Record<string, string[]>, gone: string[]) => {
      await call('settle_pushes', { p_ids: ids, p_missed: missed, p_gone_tokens: gone })
    },
  }
  return Response.json({ taken: await sendPushes(queue, texts) })
})
