/** A fresh element id: six digits and lower-case letters. */
export function newId(): string {
  return Math.floor(Math.random() * 36 ** 6)
    .toString(36)
    .padStart(6, "0")
}

/** Whether an id may be such a one. Those say nothing to people, and somebody's own word does. */
export const isMadeUp = (id: string): boolean => /^[0-9a-z]{6}$/.test(id)
