/*
 * Calls the database function `run_due_work` as `service_role` once a minute until the backend
 * closes. A failed run is logged, and the next one still takes place.
 */
import type { Backend } from './server'

const MINUTE = 60_000

/** Runs the due jobs every minute, as the hosted service's scheduler does. */
export function startSchedule(backend: Backend) {
  const timer = setInterval(() => {
    runDueWork(backend).catch((error) => console.error('Scheduled work failed:', error))
  }, MINUTE)
  // Without this, the timer alone would keep the process alive.
  timer.unref()
  backend.onClose(() => clearInterval(timer))
}

async function runDueWork({ db }: Backend) {
  await db.asCaller({ role: 'service_role' }, async (tx) => {
    const { rows } = await tx.query<{ call: string }>(
      `select format('select %I.run_due_work()', n.nspname) as call
         from pg_proc p join pg_namespace n on n.oid = p.pronamespace
        where p.proname = 'run_due_work' and n.nspname in ('private', 'public')`,
    )
    // A database without this function gives no row, and nothing runs.
    if (rows[0]) await tx.query(rows[0].call)
  })
}
