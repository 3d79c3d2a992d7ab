import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

/** Finds Chromium by the environment variable `CHROMIUM` or on the PATH, or else installs it. */
export function findBrowser() {
  return process.env.CHROMIUM || onPath() || install()
}

function onPath() {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.flatMap((folder) => NAMES.map((name) => join(folder, name))).find(isProgram)
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

function install() {
  console.log('Installing Chromium for the browser tests …')
  const quietly = { stdio: ['ignore', 'ignore', 'inherit'] }
  if (process.getuid?.() === 0) {
    spawnSync('apt-get', ['update', '-qq'], quietly)
    const packages = ['chromium', 'fonts-noto-cjk']
    spawnSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], {
      ...quietly,
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    })
  } else {
    spawnSync(
      process.execPath,
      ['node_modules/playwright-core/cli.js', 'install', 'chromium'],
      quietly,
    )
  }
  // Without a path, Playwright looks for the browser that it installed itself.
  return onPath() ?? ''
}
