/** Keeps the entries of the secure store in the browser's `localStorage`. */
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
