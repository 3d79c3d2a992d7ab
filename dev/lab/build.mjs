// Builds the small designer page that replaces the real one in the preview and the tests.
// Usage: node dev/lab/build.mjs [folder of the site, "public" by default]
import { copyFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

import { build } from 'esbuild'

const here = fileURLToPath(new URL('.', import.meta.url))
const folder = join(process.argv[2] ?? 'public', 'cabinet-sync-v1')

mkdirSync(folder, { recursive: true })
copyFileSync(join(here, 'index.html'), join(folder, 'index.html'))
await build({
  entryPoints: [join(here, 'main.ts')],
  outfile: join(folder, 'lab.js'),
  alias: { '@': join(here, '../..') },
  bundle: true,
  minify: true,
  logLevel: 'warning',
})
