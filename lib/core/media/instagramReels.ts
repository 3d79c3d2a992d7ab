const INSTAGRAM_HOSTS = new Set(['instagram.com', 'www.instagram.com'])
const INSTAGRAM_ORIGIN = 'https://www.instagram.com'
const EMBED_SCRIPT_URL = `${INSTAGRAM_ORIGIN}/embed.js`

/** Backslashes, blanks and control characters, which parsers read in different ways. */
const AMBIGUOUS = /[\\\u0000-\u0020\u007f]/

export interface InstagramReel {
  shortcode: string
  /** Always the canonical URL. */
  url: string
}

export const reelUrl = (shortcode: string) => `${INSTAGRAM_ORIGIN}/reel/${shortcode}/`

/**
 * Parses an Instagram URL strictly. Returns the path as it was written too, so that callers can
 * check that the parser hasn't changed it.
 */
function parseInstagramUrl(text: string) {
  if (AMBIGUOUS.test(text)) return null
  const written = /^https?:\/\/([^/?#]+)([^?#]*)/i.exec(text)
  if (!written || written[1]!.includes('@')) return null
  try {
    const url = new URL(text)
    const isPlain = !url.username && !url.password && !url.port
    return isPlain && INSTAGRAM_HOSTS.has(url.hostname) ? { url, writtenPath: written[2] } : null
  } catch {
    return null
  }
}

export function parseInstagramReel(text: string): InstagramReel | null {
  const parsed = parseInstagramUrl(text.trim())
  if (!parsed || parsed.writtenPath !== parsed.url.pathname) return null
  const shortcode = /^\/reel\/([\w-]{1,64})\/?$/.exec(parsed.url.pathname)?.[1]
  return shortcode ? { shortcode, url: reelUrl(shortcode) } : null
}

/** Whether an address found in a reel's page may be opened outside the app. */
export const isInstagramExternalUrl = (text: string): boolean =>
  /^https:/i.test(text) && parseInstagramUrl(text) !== null

const EMBED_EVENTS = ['script-ready', 'embed-frame', 'script-error'] as const
export type InstagramEmbedEvent = (typeof EMBED_EVENTS)[number]

/** Returns the event that a reel's page reports over `channel`. Null for any other message. */
export function readInstagramEmbedEvent(
  message: unknown,
  channel: string,
): InstagramEmbedEvent | null {
  if (typeof message !== 'object' || message === null) return null
  const { channel: from, type } = message as { channel?: unknown; type?: unknown }
  if (from !== channel) return null
  return EMBED_EVENTS.find((event) => event === type) ?? null
}

function requireReel(reel: InstagramReel): string {
  const parsed = parseInstagramReel(reel.url)
  if (!parsed || parsed.shortcode !== reel.shortcode) throw invalidInput()
  return parsed.url
}

const invalidInput = () => new Error('Invalid Instagram embed input')

export const instagramReelFrameUrl = (reel: InstagramReel) => `${requireReel(reel)}embed/`

/** Returns an HTML page that shows one reel and reports its progress over `channel`. */
export function buildInstagramReelDocument(reel: InstagramReel, channel: string): string {
  const url = requireReel(reel)
  if (!/^[a-zA-Z0-9-]{1,100}$/.test(channel)) throw invalidInput()
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Instagram Reel</title>
<style>
html, body { margin: 0; padding: 0; background: #fff; color: #262626; font-family: system-ui, sans-serif; }
body { overflow: auto; }
.instagram-media { box-sizing: border-box !important; margin: 0 !important; min-width: 0 !important; width: 100% !important; max-width: 540px !important; }
iframe { max-width: 100%; }
</style>
</head>
<body>
<blockquote class="instagram-media" data-instgrm-permalink="${url}" data-instgrm-version="14">
<a href="${url}" target="_blank" rel="noopener noreferrer">Instagram Reel</a>
</blockquote>
<script>
(function () {
  var channel = '${channel}';
  function report(type) {
    var message = { channel: channel, type: type };
    if (window.ReactNativeWebView) window.ReactNativeWebView.postMessage(JSON.stringify(message));
    else window.parent.postMessage(message, '*');
  }
  var watcher = new MutationObserver(function () {
    if (!document.querySelector('iframe')) return;
    watcher.disconnect();
    report('embed-frame');
  });
  watcher.observe(document.body, { childList: true, subtree: true });
  var script = document.createElement('script');
  script.async = true;
  script.src = '${EMBED_SCRIPT_URL}';
  script.onload = function () {
    report('script-ready');
    if (window.instgrm && window.instgrm.Embeds) window.instgrm.Embeds.process();
  };
  script.onerror = function () { report('script-error'); };
  document.body.appendChild(script);
})();
</script>
</body>
</html>`
}
