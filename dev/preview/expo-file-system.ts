/** Files as addresses in the browser's memory: enough to fetch a picture and hand it on. */
export const Paths = { cache: { uri: 'cache:/' } }

export class File {
  uri: string

  constructor(folder: { uri: string }, name: string) {
    this.uri = folder.uri + name
  }

  static async downloadFileAsync(url: string, file: File): Promise<File> {
    const reply = await fetch(url)
    if (!reply.ok) throw new Error(`The server answered ${reply.status}.`)
    file.uri = URL.createObjectURL(await reply.blob())
    return file
  }
}
