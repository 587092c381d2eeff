import { existsSync } from "node:fs"
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { mountFolders, packageFolder, type Roots, SYSTEM_FOLDERS } from "../../folder-rule/host-folders"
import { isWithin, realHome, realPath } from "../../folder-rule/paths"
import type { SessionOptions } from "../../session"

// The folder rule as a permission profile of Codex's, whose own sandbox then holds every command to it.

const PROFILE = "pelmor"

/**
 * All hosts, by way of Codex itself: a command with a network of its own would also reach the person's desktop and what
 * listens on this machine.
 */
const BY_CODEX = ['mode="full"', 'domains={"*"="allow"}', "allow_local_binding=true"]

/**
 * The settings for what the chat may reach now. In a cage all that is there may be read, and Codex's sandbox is only there
 * to ask for more.
 */
export async function codexFolderProfile(
  { gate, bin, autoApprove }: SessionOptions,
  isCaged: boolean,
): Promise<string[]> {
  if (isCaged) {
    const { write } = await gate.roots()
    const limits = `network_access=${autoApprove}, writable_roots=${JSON.stringify(write)}`
    return ['sandbox_mode="workspace-write"', `sandbox_workspace_write={${limits}}`]
  }
  // Codex starts itself once more inside its sandbox.
  const open = [...(await systemFolders(await realHome())), packageFolder(await realPath(bin))]
  return codexProfile(await gate.roots(), open, autoApprove)
}

/**
 * The settings for these folders. What is not named is closed: a folder that is named as closed would stay so even for a
 * command that the person allowed.
 */
function codexProfile({ write, read }: Roots, system: readonly string[], network: boolean): string[] {
  const modes = new Map<string, "read" | "write">([[":minimal", "read"]])
  // Within a folder that is open to writing, Codex's sandbox fails over one that doesn't exist.
  const readable = [...system, ...read].filter((folder) => !write.some((open) => isWithin(open, folder)))
  for (const folder of readable) modes.set(folder, "read")
  for (const folder of [":tmpdir", ":slash_tmp", ":project_roots", ...write]) modes.set(folder, "write")
  const byCodex = BY_CODEX.map((setting) => `permissions.${PROFILE}.network.${setting}`)
  return [
    ...[...profile(modes), `permissions.${PROFILE}.network.enabled=${network}`],
    ...(network ? [...byCodex, "features.network_proxy=true"] : []),
  ]
}

/** The settings for whoever reads these folders and does nothing else. In a cage there are no others. */
export async function codexReadingProfile(
  bin: string,
  folders: readonly string[],
  isCaged: boolean,
): Promise<string[]> {
  const open = isCaged ? ["/"] : [":minimal", packageFolder(await realPath(bin)), ...folders]
  return profile(new Map(open.map((folder) => [folder, "read"])))
}

function profile(modes: ReadonlyMap<string, "read" | "write">): string[] {
  const entries = [...modes].map(([path, mode]) => `${JSON.stringify(path)}="${mode}"`)
  return [`default_permissions="${PROFILE}"`, `permissions.${PROFILE}.filesystem={${entries.join(", ")}}`]
}

/** Codex's sandbox has its own. */
const KERNEL_FOLDERS = ["/dev", "/proc"]

/** On macOS the top folders of the disk that hold neither the home folder nor other disks. */
async function systemFolders(home: string): Promise<string[]> {
  if (process.platform === "win32") return []
  if (process.platform === "linux") return SYSTEM_FOLDERS.filter((folder) => existsSync(folder))
  const closed = [home, ...mountFolders(), ...KERNEL_FOLDERS]
  const top = (await readdir("/", { withFileTypes: true })).filter(
    (entry) => entry.isDirectory() || entry.isSymbolicLink(),
  )
  const folders = top.map(({ name }) => join("/", name))
  return folders.filter((folder) => !closed.some((held) => isWithin(folder, held)))
}
