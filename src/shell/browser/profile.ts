import { mkdir, readFile, readlink, rm, writeFile } from "node:fs/promises"
import { hostname } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"

const ORPHAN_ENDS_WITHIN_MS = 2000

/**
 * Makes a profile folder free for a new browser. Only one Pelmor runs on it, so whatever holds it was left by one
 * that was killed: either a browser that is just ending, or a lock that would keep the new browser from starting.
 */
export async function freeProfile(profile: string): Promise<void> {
  const owner = await readlink(join(profile, "SingletonLock")).catch(() => undefined)
  if (!owner) return
  const [, host, pid] = /^(.*)-(\d+)$/.exec(owner) ?? []
  const giveUpAt = Date.now() + ORPHAN_ENDS_WITHIN_MS
  while (host === hostname() && (await isBrowserOn(profile, Number(pid))) && Date.now() < giveUpAt) await sleep(20)
  await Promise.all(
    ["SingletonLock", "SingletonCookie", "SingletonSocket"].map((name) => rm(join(profile, name), { force: true })),
  )
}

/**
 * Has a browser that isn't running yet never offer to keep a password: the key of an account would then lie in its
 * profile, where every program can read it.
 */
export async function keepNoPasswords(profile: string): Promise<void> {
  const folder = join(profile, "Default")
  const file = join(folder, "Preferences")
  const text = await readFile(file, "utf8").catch(() => "{}")
  try {
    const preferences = JSON.parse(text)
    if (preferences.credentials_enable_service === false) return
    await mkdir(folder, { recursive: true })
    await writeFile(file, JSON.stringify({ ...preferences, credentials_enable_service: false }))
  } catch {
    // The browser starts with new ones where it can't read them, and this comes back at the next start.
  }
}

async function isBrowserOn(profile: string, pid: number): Promise<boolean> {
  if (process.platform === "linux") {
    return (await readFile(`/proc/${pid}/cmdline`, "utf8").catch(() => "")).includes(profile)
  }
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
