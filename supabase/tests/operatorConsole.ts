import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { startBackend, type TestBackend } from '@/dev/testing/backend'

import { operator } from './members'

/** Runs one statement as the owner of the database; rows of a `select` come back as JSON. */
const CONSOLE = `
  create function public.operator_console(p_sql text) returns jsonb
  language plpgsql security definer set search_path = '' as $$
  declare
    v_rows jsonb;
  begin
    if p_sql !~* '^\\s*select' then
      execute p_sql;
      return null;
    end if;
    execute format('select coalesce(jsonb_agg(r), ''[]'') from (%s) r', p_sql) into v_rows;
    return v_rows;
  end
  $$;
  grant execute on function public.operator_console(text) to service_role;
`

export interface BackendWithConsole extends TestBackend {
  sql<Row = Record<string, unknown>>(statement: string): Promise<Row[]>
}

/** A backend with the SQL console of operators, which no API of the app offers. */
export async function startBackendWithConsole(): Promise<BackendWithConsole> {
  const folder = mkdtempSync(join(tmpdir(), 'migrations-'))
  cpSync(join('supabase', 'migrations'), folder, { recursive: true })
  writeFileSync(join(folder, '99999999999999_console.sql'), CONSOLE)
  const backend = await startBackend(['--sql', folder]).finally(() =>
    rmSync(folder, { recursive: true }),
  )
  return {
    ...backend,
    async sql(statement) {
      const { data } = await operator(backend)
        .rpc('operator_console', { p_sql: statement })
        .throwOnError()
      return data
    },
  }
}
