export default async function stop() {
  globalThis.appBackend.kill()
  globalThis.appServer.closeAllConnections()
  await new Promise((resolve) => globalThis.appServer.close(resolve))
}
