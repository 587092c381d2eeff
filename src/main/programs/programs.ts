import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process"
import { needsShell, quoteArg, resolveScriptShim } from "./windows-shims"

// Outside programs are started and stopped as whole trees: an agent starts shells, ffmpeg and servers of its own.

const KILL_GRACE_MS = 2000

/** Starts a program; off Windows it leads a process group of its own. */
export function spawnCli(
  bin: string,
  args: readonly string[],
  options: SpawnOptions & { env: NodeJS.ProcessEnv },
): ChildProcess {
  const defaults: SpawnOptions = { windowsHide: true, detached: process.platform !== "win32" }
  const script = resolveScriptShim(bin)
  if (script) return spawn(script.command, [...script.args, ...args], { ...defaults, ...options, shell: false })
  const line = commandLine(bin, args)
  return spawn(line.command, line.args, { ...defaults, ...options, shell: line.shell })
}

/** What to start: a Windows shim goes through the command interpreter, everything else starts as it is. */
function commandLine(bin: string, args: readonly string[]): { command: string; args: string[]; shell: boolean } {
  const shell = needsShell(bin)
  return shell ? { command: `"${bin}"`, args: args.map(quoteArg), shell } : { command: bin, args: [...args], shell }
}

/** Asks a program and all that it started to end, and ends them by force after the grace. Never fails. */
export function killTree(child: ChildProcess, graceMs = KILL_GRACE_MS): Promise<void> {
  if (isGone(child)) return Promise.resolve()
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(grace)
      // The leader may have ended while something that it started ignores the request.
      signalTree(child, "SIGKILL")
      resolve()
    }
    const grace = setTimeout(finish, graceMs)
    child.once("exit", finish)
    if (process.platform === "win32") taskkill(child).once("error", finish)
    else signalTree(child, "SIGTERM")
  })
}

/** The last resort while the app quits: it waits for nothing. */
export function killTreeNow(child: ChildProcess): void {
  if (isGone(child)) return
  if (process.platform === "win32") taskkill(child, true).once("error", () => {})
  else signalTree(child, "SIGKILL")
}

function isGone({ pid, exitCode, signalCode }: ChildProcess): boolean {
  return pid === undefined || exitCode !== null || signalCode !== null
}

function signalTree(child: ChildProcess, signal: NodeJS.Signals): void {
  if (process.platform === "win32") return
  try {
    process.kill(-child.pid!, signal)
  } catch {
    child.kill(signal)
  }
}

function taskkill({ pid }: ChildProcess, detached = false): ChildProcess {
  const killer = spawn("taskkill", ["/pid", String(pid), "/T", "/F"], { windowsHide: true, stdio: "ignore", detached })
  if (detached) killer.unref()
  return killer
}
