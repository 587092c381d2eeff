import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto"

// A sealed text is the vector, the tag and the AES-256-GCM ciphertext, one after the other.

export const KEY_BYTES = 32
const VECTOR_BYTES = 12
const TAG_BYTES = 16
/** What sealing adds to a text. */
export const SEAL_BYTES = VECTOR_BYTES + TAG_BYTES

export function sealText(key: Uint8Array, text: string): Buffer {
  const vector = randomBytes(VECTOR_BYTES)
  const cipher = createCipheriv("aes-256-gcm", key, vector)
  const ciphertext = Buffer.concat([cipher.update(text, "utf8"), cipher.final()])
  return Buffer.concat([vector, cipher.getAuthTag(), ciphertext])
}

/** Fails for bytes that were changed or sealed under another key. */
export function openText(key: Uint8Array, sealed: Uint8Array): string {
  const vector = sealed.subarray(0, VECTOR_BYTES)
  const decipher = createDecipheriv("aes-256-gcm", key, vector, { authTagLength: TAG_BYTES })
  decipher.setAuthTag(sealed.subarray(VECTOR_BYTES, SEAL_BYTES))
  return Buffer.concat([decipher.update(sealed.subarray(SEAL_BYTES)), decipher.final()]).toString("utf8")
}
