/** A fresh element id: six digits and lower-case letters. */
export function newId(): string {
  return Math.floor(Math.random() * 36 ** 6)
    .toString(36)
    .padStart(6, "0")
}
