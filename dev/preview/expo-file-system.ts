/**
 * Files in the browser. A cached one is an address in the browser's memory. One among the documents
 * has to outlive a reload, so its address holds the whole file behind its path.
 */
const DOCUMENTS = 'data:image/jpeg;path=documents/'

export const Paths = { cache: { uri: 'cache:/' }, document: { uri: DOCUMENTS } }

const addressOf = (folder: string | { uri: string }) =>
  typeof folder === 'string' ? folder : folder.uri

export class Directory {
  constructor(readonly uri: string) {}
  /** Folders are parts of addresses and need no making. */
  create(): void {}
  /** Nothing is kept apart from the addresses, so nothing is left over either. */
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
    // What other apps offer stands on the web here: content://host/path is that page.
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
