/*
 * Checks both ciphers on real key files, in a temporary profile that is made for each test and
 * removed after it. A cipher holds its key once loaded, so the tests build a new one where the key
 * has to come from the file again.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { appCipher, fileCipher, SealedElsewhere } from "./secrets"

let profile: string
let keyFile: string

beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), "secrets-"))
  keyFile = join(profile, "secret.key")
})
afterEach(() => rmSync(profile, { recursive: true }))

test("what one cipher sealed, a later one on the same key file opens", () => {
  const sealed = Buffer.from(fileCipher(keyFile).encrypt("tökén"))
  expect(sealed.subarray(0, 4).toString()).toBe("VRK1")
  // The 32 bytes are the marker's 4 and 28 that sealing adds. The text has 5 characters but 7
  // bytes in UTF-8, so the blob has 39.
  expect(sealed).toHaveLength(32 + Buffer.byteLength("tökén"))
  expect(sealed.includes("tökén")).toBe(false)
  expect(statSync(keyFile)).toMatchObject({ size: 32, mode: 0o100600 })
  expect(fileCipher(keyFile).decrypt(sealed)).toBe("tökén")
  expect(fileCipher(keyFile).decrypt(fileCipher(keyFile).encrypt(""))).toBe("")
})

test("a blob made elsewhere in the same layout opens", () => {
  // Key 00…1f, vector 00…0b, text "pelmor".
  writeFileSync(keyFile, Buffer.from(Array.from({ length: 32 }, (_, i) => i)))
  const sealed = Buffer.from("56524b31000102030405060708090a0bd3460d6f9380499d1c3416d44dd846573767ba76aa97", "hex")
  expect(fileCipher(keyFile).decrypt(sealed)).toBe("pelmor")
})

test.each([
  ["another store's", Buffer.from("v10 and what the Keychain sealed, long enough")],
  ["a cut", Buffer.concat([Buffer.from("VRK1"), Buffer.alloc(27)])],
])("%s blob is told apart and makes no key", (_name, sealed) => {
  // The cut blob has 31 bytes, one short of the least. Both are refused before the key is asked
  // for, which is why no key file appears.
  expect(() => fileCipher(keyFile).decrypt(sealed)).toThrow(SealedElsewhere)
  expect(existsSync(keyFile)).toBe(false)
})

test("a damaged key is replaced, and what it sealed fails to open", () => {
  const sealed = fileCipher(keyFile).encrypt("token")
  writeFileSync(keyFile, "short", { mode: 0o644 })
  const open = () => fileCipher(keyFile).decrypt(sealed)
  // The marker is still right, so the blob counts as the cipher's own and fails only when the new
  // key can't authenticate it.
  expect(open).toThrow("authenticate")
  expect(open).not.toThrow(SealedElsewhere)
  expect(readFileSync(keyFile)).toHaveLength(32)
})

test("the system's store seals, except on macOS, where it is never asked", () => {
  const asked: string[] = []
  const store = {
    // `push` returns the new length: 1 on the first ask, which gives false, and 2 on the second,
    // which gives true. A cipher that remembered the first answer would fail here.
    isAvailable: () => asked.push("available") > 1,
    seal: (text: string) => Buffer.from(`sealed ${text}`),
    open: (sealed: Uint8Array) => Buffer.from(sealed).toString().slice(7),
  }
  const cipher = appCipher(profile, store, "win32")
  expect([cipher.available(), cipher.available()]).toEqual([false, true])
  expect(cipher.decrypt(cipher.encrypt("token"))).toBe("token")
  expect(cipher.encrypt("token")).toEqual(Buffer.from("sealed token"))
  expect(existsSync(keyFile)).toBe(false)

  const never = () => expect.unreachable()
  const mac = appCipher(profile, { isAvailable: never, seal: never, open: never }, "darwin")
  expect(mac.available()).toBe(true)
  expect(mac.decrypt(mac.encrypt("token"))).toBe("token")
  expect(existsSync(keyFile)).toBe(true)
})
