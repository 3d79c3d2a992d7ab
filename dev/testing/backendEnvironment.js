const { TestEnvironment } = require('jest-environment-node')

const FROM_NODE = ['fetch', 'Headers', 'Request', 'Response', 'FormData', 'Blob', 'File', 'URL']

/**
 * The environment of tests that talk to the development backend. Jest's preset replaces `fetch` and
 * other network interfaces by stubs. This keeps Node's own, which `backendSetup.js` restores.
 */
module.exports = class BackendEnvironment extends TestEnvironment {
  customExportConditions = ['require', 'react-native']

  constructor(...args) {
    super(...args)
    this.global.nodeNetwork = {
      ...Object.fromEntries(FROM_NODE.map((name) => [name, globalThis[name]])),
      WebSocket: require('ws').WebSocket,
    }
  }
}
