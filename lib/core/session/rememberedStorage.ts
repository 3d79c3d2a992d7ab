interface TextStorage {
  getItem: (key: string) => Promise<string | null>
  setItem: (key: string, value: string) => Promise<void>
  removeItem: (key: string) => Promise<void>
}

/** Reads each value of a slow storage only once; for a storage that nobody else writes to. */
export function rememberedStorage(storage: TextStorage): TextStorage {
  const values = new Map<string, Promise<string | null>>()

  function remember(key: string, value: Promise<string | null>) {
    values.set(key, value)
    // What a failure leaves behind has to be read again.
    value.catch(() => values.get(key) === value && values.delete(key))
    return value
  }
  const write = async (key: string, value: string | null, writing: Promise<void>) => {
    await remember(
      key,
      writing.then(() => value),
    )
  }

  return {
    getItem: (key) => values.get(key) ?? remember(key, storage.getItem(key)),
    setItem: (key, value) => write(key, value, storage.setItem(key, value)),
    removeItem: (key) => write(key, null, storage.removeItem(key)),
  }
}
