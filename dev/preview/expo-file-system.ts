/**
 * Files in the browser. A cached file is a `blob:` URL. A file in the documents folder has to
 * survive a reload, so it is a `data:` URL that contains the whole file.
 */
const DOCUMENTS = 'data:image/jpeg;path=documents/'

export const Paths = { cache: { uri: 'cache:/' }, document: { uri: DOCUMENTS } }

const addressOf = (folder: string | { uri: string }) =>
  typeof folder === 'string' ? folder : folder.uri

export class Directory {
  constructor(readonly uri: string) {}
  /** Does nothing: a folder is only the beginning of its files' URLs. */
  create(): void {}
  /** Always empty: files exist only as URLs, so there are no old files to find. */
  list(): File[] {
    return []
  }
}

export class File {
  uri: string

  constructor(folder: string | { uri: string }, name = '') {
    this.uri = addressOf(folder) + name
  }

  get name(): string {
    return this.uri.slice(this.uri.lastIndexOf('/') + 1)
  }
  get exists(): boolean {
    return false
  }
  delete(): void {}

  async copy(to: File): Promise<void> {
    // Files of other apps come from the web here: content://host/path stands for http://host/path.
    const reply = await fetch(this.uri.replace(/^content:/, location.protocol))
    if (!to.uri.startsWith(DOCUMENTS)) {
      to.uri = URL.createObjectURL(await reply.blob())
      return
    }
    const bytes = new Uint8Array(await reply.arrayBuffer())
    const text = Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')
    to.uri += `;base64,${btoa(text)}`
  }

  static async downloadFileAsync(url: string, file: File): Promise<File> {
    const reply = await fetch(url)
    if (!reply.ok) throw new Error(`The server answered ${reply.status}.`)
    file.uri = URL.createObjectURL(await reply.blob())
    return file
  }
}
