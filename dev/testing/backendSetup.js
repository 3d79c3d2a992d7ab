// Puts Node's own network interfaces back where `backendEnvironment.js` kept them.
if (globalThis.nodeNetwork) {
  for (const [name, value] of Object.entries(globalThis.nodeNetwork)) {
    Object.defineProperty(globalThis, name, { value, configurable: true, writable: true })
  }
}
