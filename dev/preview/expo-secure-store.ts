/** The secure store as entries of the browser's own storage. */
const keyOf = (key: string) => `secure:${key}`

export async function getItemAsync(key: string): Promise<string | null> {
  return localStorage.getItem(keyOf(key))
}

export async function setItemAsync(key: string, value: string): Promise<void> {
  localStorage.setItem(keyOf(key), value)
}

export async function deleteItemAsync(key: string): Promise<void> {
  localStorage.removeItem(keyOf(key))
}
