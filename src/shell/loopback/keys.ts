import { randomBytes, timingSafeEqual } from "node:crypto"

/** A secret that lasts until the app ends. */
export function newKey(): string {
  return randomBytes(16).toString("hex")
}

/** Compares without telling by the time it takes how much of a guess was right. */
export function isSame(given: string, secret: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(secret)]
  return a.length === b.length && timingSafeEqual(a, b)
}
