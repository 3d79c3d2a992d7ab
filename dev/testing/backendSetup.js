// Restores Node's own network interfaces, if `backendEnvironment.js` has kept them.
if (globalThis.nodeNetwork) {
  for (const [name, value] of Object.entries(globalThis.nodeNetwork)) {
    Object.defineProperty(globalThis, name, { value, configurable: true, writable: true })
  }
}
