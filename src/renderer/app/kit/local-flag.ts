/** Whether a switch in local storage is on. Where the storage is refused, none is. */
export function readLocalFlag(key: string): boolean {
  try {
    return localStorage.getItem(key) === '1'
  } catch {
    return false
  }
}
