// Builds the small designer page that stands in for the product's own: `node dev/lab/build.mjs SITE`
// puts it into the folder of a site.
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
