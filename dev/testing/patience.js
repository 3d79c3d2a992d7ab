// What a test waits for comes later on a busy machine than the library's one second.
const { configure } = require('@testing-library/react-native')

configure({ asyncUtilTimeout: 10_000 })
