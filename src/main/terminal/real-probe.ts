/*
 * Answers the questions of shell detection from the real machine, where a failed look counts as
 * "not there" and never as an error, so detection can go on to its next candidate.
 */
import { existsSync, readFileSync, realpathSync } from "node:fs"
import { userInfo } from "node:os"
import { run } from "../media/ffmpeg"
import type { ShellProbe } from "./shells"

const REGISTRY_TIMEOUT_MS = 3000

/** The machine as it is. */
export const realProbe = (): ShellProbe => ({
  platform: process.platform,
  env: process.env,
  exists: existsSync,
  readFile: (file) => attempt(() => readFileSync(file, "utf8")),
  realpath: (file) => attempt(() => realpathSync(file)) ?? file,
  accountShell: () => attempt(() => userInfo().shell ?? undefined),
  async registry(key, value) {
    const asked = await run("reg", ["query", key, "/v", value], { timeoutMs: REGISTRY_TIMEOUT_MS }).catch(
      () => undefined,
    )
    // A missing key or value ends here too, through the exit code.
    if (asked?.code !== 0) return undefined
    const lines = String(asked.stdout).split(/\r?\n/)
    const line = lines.find((line) => line.trim().toLowerCase().startsWith(value.toLowerCase()))
    // `InstallPath    REG_SZ    C:\Program Files\Git` gives `C:\Program Files\Git`: the capture
    // runs to the line's end, spaces included.
    return /\bREG_\w+\s+(.*)$/.exec(line ?? "")?.[1]?.trim() || undefined
  },
})

function attempt<T>(ask: () => T): T | undefined {
  try {
    return ask()
  } catch {
    return undefined
  }
}
