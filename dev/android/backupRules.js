const { mkdirSync, writeFileSync } = require('node:fs')
const { join } = require('node:path')

const { AndroidConfig, withAndroidManifest, withDangerousMod } = require('expo/config-plugins')

const RULES = `\
    <include domain="database" path="." />
    <include domain="sharedpref" path="." />
    <include domain="root" path="app_webview" />
    <include domain="file" path="drafts" />
`

const RESOURCES = {
  // Up to Android 11.
  backup_rules: `<full-backup-content>\n${RULES}</full-backup-content>\n`,
  data_extraction_rules: `\
<data-extraction-rules>
  <cloud-backup>
${RULES}  </cloud-backup>
  <device-transfer>
${RULES}  </device-transfer>
</data-extraction-rules>
`,
}

/**
 * Config plugin that limits what Android copies to a member's next phone, and restores when the app
 * is installed again. Of the files, only the photos of drafts are copied. With Expo SDK 57, another
 * file holds the id by which Firebase knows the phone. Firebase refuses a second phone with the same
 * id, and that phone would get no push notifications.
 */
module.exports = (config) => {
  const withRules = withAndroidManifest(config, (android) => {
    const { $ } = AndroidConfig.Manifest.getMainApplicationOrThrow(android.modResults)
    $['android:fullBackupContent'] = '@xml/backup_rules'
    $['android:dataExtractionRules'] = '@xml/data_extraction_rules'
    return android
  })
  return withDangerousMod(withRules, [
    'android',
    (android) => {
      const folder = join(android.modRequest.platformProjectRoot, 'app/src/main/res/xml')
      mkdirSync(folder, { recursive: true })
      for (const [name, rules] of Object.entries(RESOURCES)) {
        writeFileSync(join(folder, `${name}.xml`), rules)
      }
      return android
    },
  ])
}
