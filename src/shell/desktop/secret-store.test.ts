import { type ChildProcess, execFileSync, spawn, spawnSync } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, expect, test, vi } from "vitest"
import { createSecretStore } from "./secret-store"

const ends: (() => void)[] = []

afterEach(() => {
  vi.unstubAllEnvs()
  for (const end of ends.splice(0).reverse()) end()
})

test("without a keyring nothing can be sealed, which is known at once", () => {
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere")
  const store = createSecretStore()
  const asked = performance.now()
  expect(store.isAvailable()).toBe(false)
  // A bus that is asked and never answers takes 25 s.
  expect(performance.now() - asked).toBeLessThan(10_000)
  expect(() => store.seal("token")).toThrow("keyring is locked or missing")
})

test.skipIf(spawnSync("gnome-keyring-daemon", ["--version"]).error)(
  "a later run opens what was sealed, and a locked keyring is not asked",
  async () => {
    await startKeyring()
    const sealed = Buffer.from(createSecretStore().seal("tökén"))
    expect(sealed.includes("tökén")).toBe(false)
    const later = createSecretStore()
    expect(later.isAvailable()).toBe(true)
    expect(later.open(sealed)).toBe("tökén")

    const lock = ["/org/freedesktop/secrets", "org.freedesktop.Secret.Service.Lock"]
    const collection = "array:objpath:/org/freedesktop/secrets/collection/login"
    execFileSync("dbus-send", ["--session", "--print-reply", "--dest=org.freedesktop.secrets", ...lock, collection])
    expect(later.open(sealed)).toBe("tökén")
    expect(createSecretStore().isAvailable()).toBe(false)
  },
)

/** A session bus with an open keyring of its own. */
async function startKeyring(): Promise<void> {
  const home = mkdtempSync(join(tmpdir(), "keyring-"))
  ends.push(() => rmSync(home, { recursive: true, maxRetries: 5 }))
  vi.stubEnv("XDG_DATA_HOME", home)
  vi.stubEnv("XDG_RUNTIME_DIR", home)
  const bus = started("dbus-daemon", ["--session", "--nofork", "--print-address"])
  const [address] = await once(bus.stdout!, "data")
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", String(address).trim())
  const keyring = started("gnome-keyring-daemon", ["--foreground", "--unlock", "--components=secrets"])
  keyring.stdin!.end("password")
  await once(started("gdbus", ["wait", "--session", "--timeout=5", "org.freedesktop.secrets"]), "exit")
}

function started(program: string, args: string[]): ChildProcess {
  const child = spawn(program, args, { stdio: ["pipe", "pipe", "ignore"] })
  ends.push(() => child.kill())
  return child
}
