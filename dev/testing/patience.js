// On a busy machine, tests have to wait longer than the library's default of one second.
const { configure } = require('@testing-library/react-native')

configure({ asyncUtilTimeout: 10_000 })
