import { posix, win32 } from "node:path"
import type { ShellKind } from "../../shared/terminal/shell-kind"

// The shells of a machine, the one to start with first. What is asked of the machine stands in `ShellProbe`, so every
// platform's rules can be tried on any.

export interface ShellInfo {
  /** A fixed name for what Windows has, elsewhere the path. */
  id: string
  label: string
  path: string
  args: string[]
  kind: ShellKind
}

export interface ShellProbe {
  platform: string
  env: NodeJS.ProcessEnv
  exists(file: string): boolean
  readFile(file: string): string | undefined
  /** With every link followed: one shell may have two names. */
  realpath(file: string): string
  /** A value of the Windows registry. */
  registry(key: string, value: string): Promise<string | undefined>
  /** The login shell of the person's account. */
  accountShell(): string | undefined
}

/** Agents install themselves as scripts, which PowerShell refuses by default. */
const POWERSHELL_ARGS = ["-NoLogo", "-ExecutionPolicy", "Bypass"]
/** As its own shortcut starts it: only a login shell has its PATH and prompt. */
const GIT_BASH_ARGS = ["--login", "-i"]
const SH_LIKE = /^(sh|bash|zsh|fish|ksh|ksh93|mksh|pdksh|dash|ash|yash|csh|tcsh)$/

export function detectShells(probe: ShellProbe): Promise<ShellInfo[]> {
  return probe.platform === "win32" ? windowsShells(probe) : Promise.resolve(posixShells(probe))
}

/** A shell that somebody chose by its file. */
export function shellAt(file: string, platform: string): ShellInfo {
  const isWindows = platform === "win32"
  const name = (isWindows ? win32 : posix)
    .basename(file)
    .toLowerCase()
    .replace(/\.exe$/, "")
  const shell = (kind: ShellKind, args: string[], label = name) => ({ id: file, label, path: file, args, kind })
  if (name === "pwsh") return shell("powershell", POWERSHELL_ARGS, "PowerShell")
  if (name === "powershell") return shell("powershell", POWERSHELL_ARGS, "Windows PowerShell")
  if (name === "cmd") return shell("cmd", [], "Command Prompt")
  if (name === "wsl") return shell("wsl", [], "WSL")
  if (isWindows) return /^(bash|sh|zsh)$/.test(name) ? shell("posix", GIT_BASH_ARGS) : shell("other", [])
  if (SH_LIKE.test(name)) return shell("posix", ["-l"])
  return shell("other", name === "nu" ? ["-l"] : [])
}

function posixShells(probe: ShellProbe): ShellInfo[] {
  const { platform, env, exists } = probe
  const listed = (probe.readFile("/etc/shells") ?? "").split("\n").map((line) => line.trim())
  const login = [env.SHELL, probe.accountShell(), "/bin/zsh", "/bin/bash", "/bin/sh"]
  const first = login.find((file) => file && exists(file))
  const found = new Map<string, ShellInfo>()
  for (const file of [first, ...listed.filter((line) => line.startsWith("/"))]) {
    if (!file || !exists(file)) continue
    const real = probe.realpath(file)
    if (!found.has(real)) found.set(real, shellAt(file, platform))
  }
  return [...found.values()]
}

async function windowsShells(probe: ShellProbe): Promise<ShellInfo[]> {
  const { env, exists } = probe
  const { join } = win32
  const system = env.SystemRoot || env.windir || "C:\\Windows"
  const programs = [env.ProgramW6432, env.ProgramFiles, env["ProgramFiles(x86)"]].filter((dir) => dir !== undefined)
  if (env.LOCALAPPDATA) programs.push(join(env.LOCALAPPDATA, "Programs"))
  const first = (files: (string | undefined)[]) => files.find((file) => file && exists(file))
  const onPath = (name: string) =>
    first(
      (env.PATH ?? env.Path ?? "")
        .split(";")
        .filter(Boolean)
        .map((entry) => join(entry.replace(/^"/, "").replace(/"$/, ""), name)),
    )
  const git = await gitRoots(probe, programs, onPath("git.exe"))
  const wsl = first([join(system, "System32", "wsl.exe")])
  const distribution =
    wsl && (await probe.registry("HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Lxss", "DefaultDistribution"))

  const candidates: [string | undefined, Omit<ShellInfo, "path">][] = [
    [
      first(git.map((root) => join(root, "bin", "bash.exe"))),
      { id: "git-bash", label: "Git Bash", args: GIT_BASH_ARGS, kind: "posix" },
    ],
    [
      first([onPath("pwsh.exe"), ...programs.map((dir) => join(dir, "PowerShell", "7", "pwsh.exe"))]),
      { id: "pwsh", label: "PowerShell 7", args: POWERSHELL_ARGS, kind: "powershell" },
    ],
    [
      first([join(system, "System32", "WindowsPowerShell", "v1.0", "powershell.exe")]),
      { id: "powershell", label: "Windows PowerShell", args: POWERSHELL_ARGS, kind: "powershell" },
    ],
    [
      first([env.ComSpec, join(system, "System32", "cmd.exe")]),
      { id: "cmd", label: "Command Prompt", args: [], kind: "cmd" },
    ],
    // Windows has the launcher whether or not a Linux is installed.
    [distribution ? wsl : undefined, { id: "wsl", label: "WSL", args: [], kind: "wsl" }],
  ]
  const shells = new Map<string, ShellInfo>()
  for (const [path, shell] of candidates) {
    if (path && !shells.has(path.toLowerCase())) shells.set(path.toLowerCase(), { ...shell, path })
  }
  return [...shells.values()]
}

/** Where Git for Windows may be, which brings the bash that agents want. */
async function gitRoots({ env, registry }: ShellProbe, programs: string[], git?: string): Promise<string[]> {
  const { join, dirname } = win32
  const installed = [
    await registry("HKLM\\SOFTWARE\\GitForWindows", "InstallPath"),
    await registry("HKCU\\SOFTWARE\\GitForWindows", "InstallPath"),
  ]
  const folder = git && dirname(git)
  const beside = folder && (/mingw64[\\/]bin$/i.test(folder) ? dirname(dirname(folder)) : dirname(folder))
  const scoop = env.USERPROFILE && join(env.USERPROFILE, "scoop", "apps", "git", "current")
  return [...installed, ...programs.map((dir) => join(dir, "Git")), scoop, beside].filter(
    (dir) => dir !== undefined,
  ) as string[]
}
