// Generates the Android project in a copy of the sources, and checks its permissions, hardware
// needs, intent filters, MainActivity, theme, backup rules, push settings and build memory.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import plugins from 'expo/config-plugins.js'

import { root } from '../packages.mjs'

const { Manifest } = plugins.AndroidConfig
const copy = mkdtempSync(join(tmpdir(), 'tandrelix-android-'))
process.on('exit', () => rmSync(copy, { recursive: true, force: true }))
const generated = (path) => readFileSync(join(copy, 'android/app', path), 'utf8')

const files = execFileSync('git', ['ls-files', '-co', '--exclude-standard', '-z'], { cwd: root })
for (const file of files.toString().split('\0')) {
  if (file && existsSync(join(root, file))) cpSync(join(root, file), join(copy, file))
}
symlinkSync(join(root, 'node_modules'), join(copy, 'node_modules'))
const pushProject = '{ "project_info": { "project_id": "of-this-check" } }'
writeFileSync(join(copy, 'push.json'), pushProject)
execFileSync(
  process.execPath,
  [join(root, 'node_modules/expo/bin/cli'), 'prebuild', '--platform', 'android', '--no-install'],
  {
    cwd: copy,
    env: { ...process.env, EXPO_OFFLINE: '1', CI: '1', GOOGLE_SERVICES_JSON: './push.json' },
    stdio: 'inherit',
  },
)

const manifest = await Manifest.readAndroidManifestAsync(
  join(copy, 'android/app/src/main/AndroidManifest.xml'),
)

const permissions = manifest.manifest['uses-permission'].map(({ $ }) => $)
const namesOf = (some) =>
  some.map((each) => each['android:name'].replace('android.permission.', ''))
const isRefused = (permission) => permission['tools:node'] === 'remove'
assert.deepEqual(
  {
    asked: namesOf(permissions.filter((permission) => !isRefused(permission))),
    refused: namesOf(permissions.filter(isRefused)),
  },
  {
    asked: ['INTERNET', 'READ_EXTERNAL_STORAGE', 'VIBRATE', 'WRITE_EXTERNAL_STORAGE'],
    refused: ['RECORD_AUDIO', 'SYSTEM_ALERT_WINDOW'],
  },
)

assert.deepEqual(
  manifest.manifest['uses-feature']?.map(({ $ }) => $),
  ['android.hardware.camera', 'android.hardware.camera.autofocus'].map((name) => ({
    'android:name': name,
    'android:required': 'false',
  })),
)

const openings = Manifest.getMainActivityOrThrow(manifest)['intent-filter'].map(
  ({ action, data = [] }) => [
    action[0].$['android:name'].replace('android.intent.action.', ''),
    ...data.map(({ $ }) => $['android:scheme'] ?? $['android:mimeType']),
  ],
)
assert.deepEqual(openings, [
  ['MAIN'],
  ['VIEW', 'tandrelix'],
  ['SEND', 'text/plain', 'image/*'],
  ['SEND_MULTIPLE', 'image/*'],
])

// After Android has killed the app, a new link or share must still reach it, and the one that first
// opened it must not be handled again.
const activity = generated('src/main/java/com/tandrelix/app/MainActivity.kt')
assert.match(activity, /fun onNewIntent\([^}]*setIntent\([^}]*"tandrelix:\/\/expo-sharing"/)
assert.match(
  activity,
  /fun onCreate\([^}]*setIntent\(Intent\(Intent\.ACTION_MAIN\)\)[^}]*super\.onCreate/,
)

// After the phone was asleep, the app could wait for minutes on a connection that had died. Behind some
// routers, it never got past an IPv6 address that didn't answer.
const start = generated('src/main/java/com/tandrelix/app/MainApplication.kt')
assert.match(start, /loadReactNative\(this\)\n[^]*\.connectTimeout\(10, [^]*\.pingInterval\(60, /)
assert.match(activity, /fun onStart\([^}]*connections\.evictAll\(\)/)

// After a change of the phone's font size, the new activity must get a photo picker, too.
assert.match(activity, /fun onDestroy\([^}]*onHostDestroy\(this\)/)

// On Android 12 and 13, Expo's fade-out could leave the splash screen over the app.
assert.match(activity, /super\.onCreate\([^}]*splashScreen\.clearOnExitAnimationListener\(\)/)

// An animation or a drawing among the photos could end the app.
assert.match(
  activity,
  /super\.onCreate\([^]*, NotAPhoto [^\n]*\n[^]* StreamBitmapDecoder\([^]*, NotAPhoto [^\n]*\n[^]* ByteBufferBitmapDecoder\(/,
)

// Without these, Android 15 and later would cut off the last word of some texts, and a new line in a
// Chinese or Japanese field would jump.
const theme = /<style name="AppTheme"[^]*?<\/style>/.exec(
  generated('src/main/res/values/styles.xml'),
)
assert.match(theme[0], /"android:useBoundsForWidth"[^>]*>false</)
assert.match(theme[0], /"android:useLocalePreferredLineHeightForMinimum"[^>]*>false</)

// With Firebase's file from the old phone, a new one would get no push notifications. There are rules
// for Android 11, for the cloud, and for copying from phone to phone.
const { $: application } = Manifest.getMainApplicationOrThrow(manifest)
const rules = ['android:fullBackupContent', 'android:dataExtractionRules'].map((name) =>
  generated(`src/main/res/${application[name].replace('@', '')}.xml`),
)
assert.deepEqual(
  rules.join('').match(/<include domain="file"[^>]*>/g),
  Array(3).fill('<include domain="file" path="drafts" />'),
)

assert.equal(generated('google-services.json'), pushProject)
assert.match(generated('build.gradle'), /apply plugin: 'com\.google\.gms\.google-services'/)

const gradleProperties = readFileSync(join(copy, 'android/gradle.properties'), 'utf8')
assert.match(gradleProperties, /^org\.gradle\.jvmargs=.*MaxMetaspaceSize=1g/m)
