import { constants } from "node:fs"
import { access, stat } from "node:fs/promises"
import { homedir, userInfo } from "node:os"
import { delimiter, join } from "node:path"
import { appEnv } from "../../shared/env"
import { ifUnreadable } from "../files/if-missing"
import { exists } from "../files/paths"
import { killTreeNow, spawnCli } from "./programs"

// The ground that every outside program stands on. An app that a desktop launcher started has a bare PATH, without what
// version managers and installers add in the shell's start files, so the login shell is asked for its own.

export interface HostEnv {
  env: Record<string, string>
  /** Where agent programs install themselves; searched after the folders of PATH. */
  extraDirs: string[]
}

const SHELL_TIMEOUT_MS = 5000
const POSIX_FALLBACK_PATH = "/usr/bin:/bin:/usr/sbin:/sbin"

/** Start files may print anything, so the PATH stands between marks. `printenv` works in every kind of shell. */
const PATH_START = "__S__"
const PATH_END = "__E__"
const ASK_PATH = ["-ilc", `printf ${PATH_START}; printenv PATH; printf ${PATH_END}`]

let path: Promise<string> | undefined
let isAsking = false

/** The environment with the login shell's PATH. The shell is asked once, and again for whoever looks for what is new. */
export async function hostEnv({ anew = false } = {}): Promise<HostEnv> {
  if (!path || (anew && !isAsking)) {
    isAsking = true
    path = wholePath().finally(() => {
      isAsking = false
    })
  }
  return { env: { ...stripDesktopVars(process.env), PATH: await path }, extraDirs: knownDirs() }
}

/** For callers that cannot wait for a shell. */
export function quickEnv(): HostEnv {
  return { env: stripDesktopVars(process.env), extraDirs: knownDirs() }
}

/** Drops what makes another program on the same script runtime start differently than from a terminal. */
export function stripDesktopVars(env: NodeJS.ProcessEnv): Record<string, string> {
  const kept = Object.entries(env).filter(([name, value]) => value !== undefined && name !== "NODE_OPTIONS")
  return Object.fromEntries(kept) as Record<string, string>
}

export function knownDirs(): string[] {
  const own = [".local/bin", ".claude/local", ".opencode/bin"].map((folder) => join(homedir(), folder))
  if (process.platform !== "win32") {
    const others = [".npm-global/bin", ".bun/bin"].map((folder) => join(homedir(), folder))
    return [...own, ...others, "/opt/homebrew/bin", "/usr/local/bin"]
  }
  const { APPDATA, LOCALAPPDATA } = process.env
  return [
    ...(APPDATA ? [join(APPDATA, "npm")] : []),
    ...(LOCALAPPDATA ? [join(LOCALAPPDATA, "Programs"), join(LOCALAPPDATA, "cursor-agent")] : []),
    ...own,
  ]
}

/** The full path of a program; `PELMOR_<NAME>_PATH` pins it. */
export async function which(name: string, host: HostEnv = quickEnv()): Promise<string | undefined> {
  const pinned = appEnv(`${name.toUpperCase().replace(/[^A-Z0-9]/g, "_")}_PATH`)
  if (pinned && (await isExecutable(pinned))) return pinned
  const folders = [...(host.env.PATH ?? "").split(delimiter).filter(Boolean), ...host.extraDirs]
  for (const folder of folders) {
    for (const file of fileNames(name, host)) {
      const path = join(folder, file)
      if (await isExecutable(path)) return path
    }
  }
  return undefined
}

async function wholePath(): Promise<string> {
  const { PATH } = stripDesktopVars(process.env)
  const asksShell = process.platform !== "win32" && !appEnv("NO_SHELL_PATH")
  const shellPath = asksShell ? await loginShellPath() : undefined
  const own = asksShell ? PATH || (shellPath ? "" : POSIX_FALLBACK_PATH) : (PATH ?? "")
  const folders = [...(shellPath ?? "").split(delimiter), ...own.split(delimiter), ...knownDirs()]
  return [...new Set(folders.filter(Boolean))].join(delimiter)
}

async function loginShellPath(): Promise<string | undefined> {
  for (const shell of new Set([process.env.SHELL, accountShell(), "/bin/zsh", "/bin/bash"])) {
    const path = shell && (await exists(shell).catch(ifUnreadable(false))) && (await askPath(shell))
    if (path) return path
  }
  return undefined
}

function accountShell(): string | null {
  try {
    return userInfo().shell
  } catch {
    return null
  }
}

/** A shell that failed or ran out of time counts all the same once it has printed both marks. */
function askPath(shell: string): Promise<string | undefined> {
  return new Promise((resolve) => {
    // In a session of its own the shell cannot take over the terminal that the app was started from.
    const child = spawnCli(shell, ASK_PATH, { env: process.env, stdio: ["ignore", "pipe", "ignore"] })
    let printed = ""
    child.stdout?.setEncoding("utf8").on("data", (text) => {
      printed += text
    })
    const finish = () => {
      clearTimeout(limit)
      killTreeNow(child)
      const start = printed.indexOf(PATH_START)
      const end = start < 0 ? -1 : printed.indexOf(PATH_END, start)
      resolve(end < 0 ? undefined : printed.slice(start + PATH_START.length, end).trim() || undefined)
    }
    const limit = setTimeout(finish, SHELL_TIMEOUT_MS)
    child.on("error", finish).on("close", finish)
  })
}

function fileNames(name: string, { env }: HostEnv): string[] {
  if (process.platform !== "win32") return [name]
  const extensions = (env.PATHEXT || ".EXE;.CMD;.BAT").toLowerCase().split(";").filter(Boolean)
  return [...extensions.map((extension) => name + extension), name]
}

async function isExecutable(path: string): Promise<boolean> {
  try {
    await access(path, process.platform === "win32" ? constants.F_OK : constants.X_OK)
    return (await stat(path)).isFile()
  } catch (error) {
    return ifUnreadable(false)(error)
  }
}
