import { randomInt } from "node:crypto"

const DIGITS = "0123456789abcdefghijklmnopqrstuvwxyz"

/** The id of a new project, workspace or other record: 12 digits and lower-case letters. */
export function newRecordId(): string {
  return Array.from({ length: 12 }, () => DIGITS[randomInt(DIGITS.length)]).join("")
}
