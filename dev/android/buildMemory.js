const { withGradleProperties } = require('expo/config-plugins')

/**
 * Config plugin that gives Gradle 1 GB for the classes it loads. A release build also checks every
 * native module, and can fail with the template's 512 MB.
 */
module.exports = (config) =>
  withGradleProperties(config, (gradle) => {
    const jvm = gradle.modResults.find(({ key }) => key === 'org.gradle.jvmargs')
    jvm.value = jvm.value.replace(/(?<=MaxMetaspaceSize=)\w+/, '1g')
    return gradle
  })
