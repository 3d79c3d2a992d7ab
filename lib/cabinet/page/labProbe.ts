/*
 * Builds the source of a script that runs in the web page, where nothing from this module is in
 * scope; so the channel, the limits and the database name are written into the call as arguments.
 * The first run installs the listeners and a five-second timer; facts about the engine are
 * gathered once the document is complete and again five seconds later. Graphics facts are read
 * once and reused, as reading them opens a WebGL context. Posts carry the channel, which
 * parseLabMessage demands, and a text over the size limit is dropped unsent.
 */
import { scriptText } from '@/lib/cabinet/page/addresses'
import { LAB_MESSAGE_MAX_CHARS } from '@/lib/cabinet/page/labMessages'

/**
 * How many page events the script posts between two ticks of its five-second timer; later ones are
 * only counted. The tick posts that count as events-dropped, past the limit, and sets both
 * counters to 0, so 300 errors in one window give 20 messages and then a count of 280. Frame
 * pacing and probe results don't use up the allowance. This keeps an error that repeats in every
 * frame from flooding the bridge to the app and the log's list of frequent entries.
 */
const EVENTS_PER_WINDOW = 20
/** The IndexedDB database in which the designer page keeps the member's photos. */
const PHOTO_DATABASE = 'tandrelix-cabinet'

/**
 * The source of a script that runs in the designer page. It reports the browser engine's features,
 * errors and frame pacing to the app. Its own errors must never reach the page.
 */
const PROBE = String.raw`(channel, maxChars, maxEvents, database) => {
  if (window.__labProbeInstalled) return
  window.__labProbeInstalled = true

  const quietly = (work) => { try { return work() } catch { return undefined } }
  const post = (message) => quietly(() => {
    const text = JSON.stringify({ ...message, channel })
    if (text.length <= maxChars) window.ReactNativeWebView.postMessage(text)
  })

  let sent = 0
  let dropped = 0
  const tell = (name, detail) => {
    if (sent >= maxEvents) { dropped++; return }
    sent++
    post({ kind: 'event', name, detail: detail === undefined ? undefined : quietly(() => String(detail).slice(0, 300)) })
  }
  const on = (target, name, listener, capture) =>
    quietly(() => target.addEventListener(name, (event) => quietly(() => listener(event)), capture))
  for (const name of ['webglcontextlost', 'webglcontextrestored']) on(document, name, () => tell(name), true)
  on(window, 'error', (event) => tell('error', event.message))
  on(window, 'unhandledrejection', ({ reason }) => tell('unhandledrejection', (reason && reason.message) || reason))
  on(window, 'pagehide', () => tell('pagehide'))

  let frames = 0
  let longest = 0
  let last = 0
  on(document, 'visibilitychange', () => {
    last = longest = 0
    tell('visibilitychange', document.visibilityState)
  })
  const frame = (now) => {
    frames++
    if (last) longest = Math.max(longest, now - last)
    last = now
    requestAnimationFrame(frame)
  }
  quietly(() => requestAnimationFrame(frame))
  setInterval(() => {
    if (document.hidden) last = 0
    else post({ kind: 'fps', frames, maxGapMs: Math.round(longest) })
    frames = longest = 0
    if (dropped) post({ kind: 'event', name: 'events-dropped', detail: String(dropped) })
    sent = dropped = 0
  }, 5000)

  let graphics
  const readGraphics = () => {
    try {
      const gl = document.createElement('canvas').getContext('webgl2')
      if (!gl) return { webgl2: false }
      const renderer = quietly(() => {
        const info = gl.getExtension('WEBGL_debug_renderer_info')
        return String(gl.getParameter(info.UNMASKED_RENDERER_WEBGL)).slice(0, 200)
      })
      const facts = {
        webgl2: true,
        renderer: renderer === undefined ? null : renderer,
        maxTextureSize: gl.getParameter(gl.MAX_TEXTURE_SIZE),
        extColorBufferFloat: !!gl.getExtension('EXT_color_buffer_float'),
        extColorBufferHalfFloat: !!gl.getExtension('EXT_color_buffer_half_float'),
      }
      // Frees the context: browsers limit their number, and the page needs one.
      quietly(() => gl.getExtension('WEBGL_lose_context').loseContext())
      return facts
    } catch (error) {
      return { webgl2: false, webglError: String((error && error.message) || error).slice(0, 200) }
    }
  }

  const countPhotos = (data) => new Promise((resolve) => {
    data.photosCount = null
    if (!window.indexedDB || !indexedDB.databases) {
      data.photosCountSkipped = true
      return resolve()
    }
    setTimeout(resolve, 4000)
    indexedDB.databases().then((list) => {
      if (!list.some(({ name }) => name === database)) return resolve()
      const opening = indexedDB.open(database)
      let isNew = false
      // If the database is missing, open() would create it.
      opening.onupgradeneeded = () => { isNew = true; opening.transaction.abort() }
      opening.onerror = opening.onblocked = resolve
      opening.onsuccess = () => {
        const photos = opening.result
        const done = () => { photos.close(); resolve() }
        if (isNew || !photos.objectStoreNames.contains('photos')) return done()
        const count = photos.transaction('photos', 'readonly').objectStore('photos').count()
        count.onerror = done
        count.onsuccess = () => { data.photosCount = count.result; done() }
      }
    }).catch(resolve)
  })

  const probe = async () => {
    const facts = {
      userAgent: () => navigator.userAgent,
      devicePixelRatio: () => devicePixelRatio,
      screen: () => [screen.width, screen.height],
      deviceMemory: () => navigator.deviceMemory,
      hardwareConcurrency: () => navigator.hardwareConcurrency,
      crossOriginIsolated: () => ('crossOriginIsolated' in window ? window.crossOriginIsolated : null),
      indexedDB: () => !!window.indexedDB,
      compressionStream: () => 'CompressionStream' in window,
    }
    const data = {}
    for (const name in facts) data[name] = quietly(facts[name])
    Object.assign(data, (graphics = graphics || readGraphics()))
    data.localStorage = quietly(() => {
      localStorage.setItem('__lab_probe__', '1')
      localStorage.removeItem('__lab_probe__')
      return true
    }) === true
    const ask = async (name, work) => { try { data[name] = await work() } catch { data[name] = null } }
    await Promise.all([
      ask('storageEstimate', async () => {
        const { usage, quota } = await navigator.storage.estimate()
        return { usage, quota }
      }),
      ask('storagePersisted', () => navigator.storage.persisted()),
      countPhotos(data).catch(() => {}),
    ])
    // A photo count that arrives after its timeout isn't sent.
    post({ kind: 'probe', data: { ...data } })
  }
  const probeTwice = () => {
    probe()
    setTimeout(probe, 5000)
  }
  if (document.readyState === 'complete') probeTwice()
  else on(window, 'load', probeTwice)
}`

/** The diagnostics script, which is only injected for members who may see the diagnostics. */
export const buildLabProbeScript = (channel: string) =>
  `(${PROBE})(${scriptText(channel)},${LAB_MESSAGE_MAX_CHARS},${EVENTS_PER_WINDOW},${scriptText(PHOTO_DATABASE)});true`
