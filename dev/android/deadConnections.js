const { withMainActivity, withMainApplication } = require('expo/config-plugins')

const IMPORTS = `\
import com.facebook.react.modules.network.OkHttpClientProvider
import com.facebook.react.modules.websocket.WebSocketModule
import java.util.concurrent.TimeUnit
import okhttp3.ConnectionPool
`

const CONNECTIONS = `\
/** The open connections of all requests and pictures. */
internal val connections = ConnectionPool()

`

const APPLICATION = 'class MainApplication : '
const LOAD = '    loadReactNative(this)\n'

const GIVE_UP = `\
    // A connection that doesn't respond to a ping is given up, and its requests are sent again. On a slow
    // line, a ping can wait behind photos for half a minute. A server can have several addresses: if one
    // doesn't answer, such as an IPv6 address behind some routers, the next one is tried.
    OkHttpClientProvider.setOkHttpClientFactory {
      OkHttpClientProvider.createClientBuilder()
        .connectTimeout(10, TimeUnit.SECONDS)
        .connectionPool(connections)
        .pingInterval(60, TimeUnit.SECONDS)
        .build()
    }
    // The live connection has a heartbeat of its own. Pings would keep it open in the background.
    WebSocketModule.setCustomClientBuilder { it.pingInterval(0, TimeUnit.SECONDS) }
`

const ON_CREATE = '  override fun onCreate(savedInstanceState: Bundle?) {\n'

const ON_START = `\
  /** Closes the connections that nothing uses. They may have died while the phone was asleep. */
  override fun onStart() {
    super.onStart()
    thread { connections.evictAll() }
  }

`

/**
 * Config plugin that keeps the app from waiting for a dead connection or address. Connections can die
 * without a sign, for example while the phone is asleep or in a tunnel. React Native would send all
 * requests on such a connection for up to a quarter of an hour, also after others timed out on it, and
 * no picture would load.
 */
module.exports = (config) => {
  const withPings = withMainApplication(config, (application) => {
    const { contents } = application.modResults
    if (contents.includes('setOkHttpClientFactory')) return application
    if (!contents.includes(LOAD)) throw new Error('MainApplication has no onCreate to patch')
    application.modResults.contents = contents
      .replace(/^package .*\n/m, `$&\n${IMPORTS}`)
      .replace(APPLICATION, CONNECTIONS + APPLICATION)
      .replace(LOAD, LOAD + GIVE_UP)
    return application
  })
  return withMainActivity(withPings, (activity) => {
    const { contents } = activity.modResults
    if (contents.includes('fun onStart')) return activity
    if (!contents.includes(ON_CREATE)) throw new Error('MainActivity has no onCreate to patch')
    activity.modResults.contents = contents
      .replace(/^package .*\n/m, '$&\nimport kotlin.concurrent.thread\n')
      .replace(ON_CREATE, ON_START + ON_CREATE)
    return activity
  })
}
