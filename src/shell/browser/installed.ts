import { execFile } from "node:child_process"
import { accessSync, constants, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs"
import { delimiter, dirname, join } from "node:path"
import { promisify } from "node:util"
import { appEnv } from "../../shared/env"

// The browser that shows our windows is the one that the user's system has.

/** Older ones can't paint live page elements into a canvas the way that compositions need it. */
const OLDEST_VERSION = 150

const LINUX_NAMES = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "microsoft-edge",
  "microsoft-edge-stable",
]
const MAC_APPS = ["Chromium", "Google Chrome", "Microsoft Edge"]
const WINDOWS_PROGRAMS = [
  "Chromium\\Application\\chrome.exe",
  "Google\\Chrome\\Application\\chrome.exe",
  "Microsoft\\Edge\\Application\\msedge.exe",
]

export function installedBrowser(): string | undefined {
  return appEnv("BROWSER") ?? usualPlaces(process.platform, process.env).find(isProgram)
}

/** Fails with the sentence that tells the user what to install. */
export async function checkBrowser(path: string | undefined, folder: string): Promise<void> {
  if (!path) throw new Error(`Pelmor shows its windows in a Chromium browser and found none: ${remedy()}.`)
  if (!isProgram(path)) throw new Error(`PELMOR_BROWSER names no program: ${path}.`)
  const version = await knownVersion(path, join(folder, "version"))
  if (version && version < OLDEST_VERSION) {
    throw new Error(`Pelmor needs Chromium ${OLDEST_VERSION} or later and found ${version}: ${remedy()}.`)
  }
}

function usualPlaces(platform: string, env: NodeJS.ProcessEnv): string[] {
  if (platform === "darwin") {
    return ["/Applications", join(env.HOME ?? "", "Applications")].flatMap((folder) =>
      MAC_APPS.map((app) => join(folder, `${app}.app`, "Contents", "MacOS", app)),
    )
  }
  if (platform === "win32") {
    const roots = [env.LOCALAPPDATA, env.PROGRAMFILES, env["PROGRAMFILES(X86)"]].filter((root) => root !== undefined)
    return WINDOWS_PROGRAMS.flatMap((program) => roots.map((root) => join(root, program)))
  }
  const folders = (env.PATH ?? "").split(delimiter).filter(Boolean)
  return LINUX_NAMES.flatMap((name) => folders.map((folder) => join(folder, name)))
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

function remedy(): string {
  return process.platform === "linux" ? 'install the package "chromium"' : "install Google Chrome"
}

/** Asking the browser takes a tenth of a second, so its answer is kept until the program changes. */
async function knownVersion(path: string, memory: string): Promise<number | undefined> {
  const program = `${path} ${statSync(path).mtimeMs}`
  try {
    const [known, version] = readFileSync(memory, "utf8").split("\n")
    if (known === program) return Number(version)
  } catch {}
  const version = await askVersion(path)
  if (version) {
    mkdirSync(dirname(memory), { recursive: true })
    writeFileSync(memory, `${program}\n${version}`)
  }
  return version
}

async function askVersion(path: string): Promise<number | undefined> {
  // On Windows the browser opens a window when asked; its version names the folder beside it.
  const text =
    process.platform === "win32"
      ? readdirSync(dirname(path)).join(" ")
      : (await promisify(execFile)(path, ["--version"]).catch(() => ({ stdout: "" }))).stdout
  const versions = [...text.matchAll(/(\d+)\.\d+\.\d+\.\d+/g)].map(([, major]) => Number(major))
  return versions.length ? Math.max(...versions) : undefined
}
