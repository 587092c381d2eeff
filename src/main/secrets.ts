import { randomBytes } from "node:crypto"
import { chmodSync, lstatSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { KEY_BYTES, openText, SEAL_BYTES, sealText } from "../shell/desktop/sealing"
import type { SecretStore } from "../shell/shell"

// API keys and account tokens rest sealed in the stores' own files. The system's secret store seals them, except on
// macOS: its Keychain asks for the user's password after every update, as each build is another app to it.

export interface Cipher {
  /** Whether sealing works on this system now. */
  available(): boolean
  encrypt(text: string): Uint8Array
  /** Fails with `SealedElsewhere` for what another store sealed. */
  decrypt(sealed: Uint8Array): string
}

export class SealedElsewhere extends Error {
  constructor() {
    super(
      "This secret was saved in the macOS Keychain by an earlier version of Pelmor, which this version does not open.",
    )
  }
}

/** Marks what a key file's key sealed. */
const MAGIC = Buffer.from("VRK1")

export function appCipher(profile: string, store: SecretStore, platform = process.platform): Cipher {
  if (platform === "darwin") return fileCipher(join(profile, "secret.key"))
  return {
    available: () => store.isAvailable(),
    encrypt: (text) => store.seal(text),
    decrypt: (sealed) => store.open(sealed),
  }
}

/** Seals under a random key that is kept in a file which only its owner can read. */
export function fileCipher(keyFile: string): Cipher {
  let held: Uint8Array | undefined
  const key = () => {
    held ??= loadKey(keyFile)
    return held
  }
  return {
    available: () => true,
    encrypt: (text) => Buffer.concat([MAGIC, sealText(key(), text)]),
    decrypt(sealed) {
      const isOurs = sealed.length >= MAGIC.length + SEAL_BYTES && MAGIC.equals(sealed.subarray(0, MAGIC.length))
      if (!isOurs) throw new SealedElsewhere()
      return openText(key(), sealed.subarray(MAGIC.length))
    },
  }
}

function loadKey(path: string): Uint8Array {
  // What was sealed opens with this key alone, so only one that isn't there is made.
  let key = lstatSync(path, { throwIfNoEntry: false }) && readFileSync(path)
  if (key?.length !== KEY_BYTES) {
    key = randomBytes(KEY_BYTES)
    writeFileSync(path, key, { mode: 0o600 })
  }
  chmodSync(path, 0o600)
  return key
}
