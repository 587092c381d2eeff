import { spawnSync } from "node:child_process"
import { randomBytes } from "node:crypto"
import { createRequire } from "node:module"
import type { SecretStore } from "../shell"
import { KEY_BYTES, openText, sealText } from "./sealing"

// A keyring holds small entries and may ask the user at each of them, so it keeps one random key, and every secret
// is sealed under that. Nothing is asked of the keyring before the first use.

export function createSecretStore(): SecretStore {
  let held: Uint8Array | undefined
  const key = () => {
    held ??= keyFromKeyring()
    return held
  }
  return {
    isAvailable() {
      try {
        key()
        return true
      } catch {
        return false
      }
    },
    seal: (text) => sealText(key(), text),
    open: (sealed) => openText(key(), sealed),
  }
}

function keyFromKeyring(): Uint8Array {
  if (process.platform === "linux" && !isKeyringOpen()) {
    throw new Error("The system's keyring is locked or missing: unlock it, or install one such as gnome-keyring.")
  }
  const { Entry } = createRequire(import.meta.url)("@napi-rs/keyring") as typeof import("@napi-rs/keyring")
  // The kernel's keyring, which would stand in for a missing one, forgets everything at a restart.
  const entry = new Entry("Pelmor", "secrets", { linux: { store: "secret-service" } })
  const kept = entry.getSecret()
  if (kept?.length === KEY_BYTES) return Uint8Array.from(kept)
  const fresh = randomBytes(KEY_BYTES)
  entry.setSecret(fresh)
  return fresh
}

/** A locked keyring would ask for its password and hold up the whole app until it is typed. */
function isKeyringOpen(): boolean {
  const keyring = ["--dest=org.freedesktop.secrets", "/org/freedesktop/secrets/aliases/default"]
  const isLocked = ["org.freedesktop.DBus.Properties.Get", "string:org.freedesktop.Secret.Collection", "string:Locked"]
  const options = ["--session", "--print-reply=literal", "--reply-timeout=1500"]
  const answer = spawnSync("dbus-send", [...options, ...keyring, ...isLocked], { encoding: "utf8", timeout: 2000 })
  return answer.status === 0 && answer.stdout.includes("boolean false")
}
