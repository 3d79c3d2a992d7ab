const { TestEnvironment } = require('jest-environment-node')

const FROM_NODE = ['fetch', 'Headers', 'Request', 'Response', 'FormData', 'Blob', 'File', 'URL']

/**
 * For tests that talk to the development backend: the preset replaces the network
 * interfaces by stubs, this environment keeps Node's own for `backendSetup.js` to restore.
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
