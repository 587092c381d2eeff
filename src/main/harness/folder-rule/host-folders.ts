import { readdir, realpath } from "node:fs/promises"
import { homedir, tmpdir } from "node:os"
import { dirname, join, sep } from "node:path"
import { ifUnreadable } from "../../files/if-missing"
import { isWithin } from "./paths"

// The folders of a machine as the folder rule sees them: scratch space, toolchains, other disks, the system's own.

/** Programs, their own installs and git's configuration. Never what also holds keys or other programs' data. */
const TOOLCHAIN_READ = [
  ...[".local/bin", ".local/lib", ".local/pipx", "Library/Python", ".opencode/bin", ".bun/install/global"],
  ...[".local/share/mise", ".local/share/pnpm", ".local/share/uv/python", ".local/share/uv/tools", ".nvm", ".volta"],
  ...[".bun/bin", ".deno/bin", ".cargo/bin", ".rustup", ".pyenv", ".rbenv", ".asdf", "go/bin", ".config/mise"],
  ...[".gitconfig", ".config/git/config", ".config/git/ignore", ".config/git/attributes"],
]

/** What builds put their packages into. */
const TOOLCHAIN_WRITE = [
  ...[".npm", "Library/pnpm", ".bun/install/cache", ".cargo/registry", "go/pkg/mod", "Library/Caches/pip"],
  ".cache/pip",
]

const BIN_FOLDERS = [
  ...[".local/bin", ".bun/bin", ".deno/bin", ".cargo/bin", "go/bin", ".volta/bin", ".npm-global/bin", "bin"],
]
const BIN_ENTRIES_MAX = 500

export interface Roots {
  write: string[]
  read: string[]
}

/** What every chat may reach on this machine, whatever it works on. */
export function hostFolders(home = homedir()): Roots {
  const at = (folder: string) => join(home, folder)
  return { write: [...scratchFolders(), ...TOOLCHAIN_WRITE.map(at)], read: TOOLCHAIN_READ.map(at) }
}

function scratchFolders(): string[] {
  const shared = process.platform === "win32" ? [] : ["/tmp", "/private/tmp", "/var/tmp"]
  return [...new Set([tmpdir(), ...shared])]
}

/** Where other disks appear: footage lies there. */
export function mountFolders(platform = process.platform): string[] {
  if (platform === "darwin") return ["/Volumes"]
  return platform === "linux" ? ["/mnt", "/media", "/run/media"] : []
}

/** The system's own folders on Linux, and the toolchains that lie beside the home folder: nobody's data. */
export const SYSTEM_FOLDERS = [
  ...["/usr", "/etc", "/opt", "/bin", "/sbin", "/lib", "/lib32", "/lib64", "/libx32", "/nix", "/gnu", "/snap", "/sys"],
  ...["/run/systemd/resolve", "/run/NetworkManager", "/run/resolvconf", "/run/current-system", "/run/opengl-driver"],
  ...["/var/lib/ca-certificates", "/var/cache/fontconfig", "/home/linuxbrew"],
]
/** What it tells of the machine, and not of a program. */
const KERNEL_FILES = /^\/proc\/(?!self|thread-self|\d)/

/** Whether a path lies in the system's own folders, which hold nobody's data. */
export function systemReadable(real: string, home: string, platform = process.platform): boolean {
  if (platform === "linux") return KERNEL_FILES.test(real) || SYSTEM_FOLDERS.some((folder) => isWithin(folder, real))
  if (platform !== "win32") return ![home, ...mountFolders(platform)].some((folder) => isWithin(folder, real))
  // There any drive may hold a person's files.
  const { SystemRoot, ProgramFiles, "ProgramFiles(x86)": older } = process.env
  return [SystemRoot, ProgramFiles, older].some((folder) => folder && isWithin(folder, real))
}

/** Whether the home folder or other disks lie in a folder, or are it. */
export const holdsPrivate = (real: string, home: string, platform = process.platform) =>
  [home, ...mountFolders(platform)].some((folder) => isWithin(real, folder))

/** A command in a bin folder is often a link into a package elsewhere, and can't start without it. */
export async function binLinkTargets(home = homedir()): Promise<string[]> {
  const roots = new Set<string>()
  let looked = 0
  for (const folder of BIN_FOLDERS) {
    const entries = await readdir(join(home, folder), { withFileTypes: true }).catch(ifUnreadable([]))
    for (const entry of entries) {
      if (++looked > BIN_ENTRIES_MAX) return [...roots]
      const target =
        entry.isSymbolicLink() && (await realpath(join(home, folder, entry.name)).catch(ifUnreadable(undefined)))
      if (!target || !isWithin(home, target)) continue
      const root = packageFolder(target)
      if (!isWithin(root, home)) roots.add(root)
    }
  }
  return [...roots]
}

/** What a program needs beside itself: a package's dependencies sit next to it. */
export function packageFolder(file: string): string {
  const parts = file.split(sep)
  const modules = parts.indexOf("node_modules")
  return modules < 0 ? dirname(file) : parts.slice(0, modules + 1).join(sep)
}
