import { type Database } from './database'
import { isPostgresError } from './httpErrors'
import { readFileSync } from 'node:fs'
import { basename } from 'node:path'

/** Runs the files; a broken one is reported with its line. */
export async function applySqlFiles(db: Database, files: string[]): Promise<void> {
  for (const file of files) {
    const sql = readFileSync(file, 'utf8')
    try {
      await db.runScript(sql)
    } catch (error) {
      if (!isPostgresError(error)) throw error
      const place = Number(error.position) || (await failingPlace(db, sql))
      const line = sql.slice(0, place).split('\n').length
      const hint = [error.detail, error.hint].filter(Boolean).map((text) => `\n  ${text}`)
      throw new Error(`${basename(file)}, line ${line}: ${error.message}${hint.join('')}`)
    }
  }
}

const STATEMENT_PARTS =
  /'(?:[^']|'')*'|"[^"]*"|(\$\w*\$)[^]*?\1|--[^\n]*|\/\*[^]*?\*\/|[^'"$\-/;]+|[$\-/]|(;)/g

/** Postgres gives no position for runtime errors: runs the statements one by one to find it. */
async function failingPlace(db: Database, sql: string): Promise<number> {
  let start = 0
  const ends = [...sql.matchAll(STATEMENT_PARTS)].flatMap((part) =>
    part[2] ? [part.index + 1] : [],
  )
  for (const end of [...ends, sql.length]) {
    const statement = sql.slice(start, end)
    try {
      await db.runScript(statement)
    } catch {
      return start + statement.search(/\S/) + 1
    }
    start = end
  }
  return 0
}
