// `npm run bench -- <name>`: measures one side of the project and prints what it found.
import { readdirSync } from 'node:fs'

/** A bench is a module of this folder that exports `run`. */
const BENCHES = ['backend', 'app']

async function main(): Promise<void> {
  const [name = ''] = process.argv.slice(2)
  const ready = BENCHES.filter((bench) => readdirSync(__dirname).includes(`${bench}.ts`))
  if (!ready.includes(name)) {
    const asked = name ? `There is no bench "${name}".` : 'Which bench?'
    throw new Error(`${asked} Choose one of: ${ready.join(', ')}.`)
  }
  const { run } = (await import(`./${name}`)) as { run(): Promise<void> }
  await run()
}

main().then(
  () => process.exit(),
  (error) => {
    console.error(error instanceof Error ? error.message : error)
    process.exit(1)
  },
)
