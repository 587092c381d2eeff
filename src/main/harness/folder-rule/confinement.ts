import type { HarnessId } from "../../../shared/chat/transcript"
import { exists } from "../../files/paths"
import { type HostEnv, which } from "../../programs/host-env"
import { runToEnd } from "../../programs/run-program"
import { OWN_PROCESSES } from "./sandbox-rules"

// Whether a sandbox of the operating system can hold an agent program's shell commands on this machine.

export const SANDBOX_EXEC = "/usr/bin/sandbox-exec"
const BWRAP_TRIAL = ["--ro-bind", "/", "/", "--dev", "/dev", "--proc", "/proc", ...OWN_PROCESSES, "true"]
const BWRAP_TRIAL_MS = 5000

/** A sandbox for commands that the app runs itself: on Linux by the program at this path. */
export type ShellSandboxKind = { name: "seatbelt" } | { name: "bwrap"; program: string }

export async function shellSandboxKind(
  host: HostEnv,
  platform = process.platform,
): Promise<ShellSandboxKind | undefined> {
  if (platform === "darwin") return (await exists(SANDBOX_EXEC)) ? { name: "seatbelt" } : undefined
  const program = platform === "linux" ? await workingBwrap(host) : undefined
  return program ? { name: "bwrap", program } : undefined
}

/** Claude Code brings a sandbox of its own, which on Linux needs two programs. */
export async function claudeSandboxSupported(host: HostEnv, platform = process.platform): Promise<boolean> {
  if (platform !== "linux") return platform === "darwin"
  return Boolean((await which("socat", host)) && (await workingBwrap(host)))
}

/** Without it a command is only read for the paths that it names. */
export async function commandsConfined(
  harness: HarnessId,
  host: HostEnv,
  platform = process.platform,
): Promise<boolean> {
  if (harness === "claude") return claudeSandboxSupported(host, platform)
  if (harness === "opencode" || harness === "gemini") return Boolean(await shellSandboxKind(host, platform))
  return harness === "codex"
}

/** What a chat says first where commands are not confined. */
export const unconfinedNotice = (label: string) =>
  `${label}'s shell commands are not confined to this project on this computer (no sandbox here), so a command can read \
files anywhere your account can. Pelmor asks only when a command names a path outside the project.`

const trials = new Map<string, Promise<boolean>>()

/** Installed is not enough: some systems block what it needs, and every command in it fails. Tried once. */
async function workingBwrap(host: HostEnv): Promise<string | undefined> {
  const program = await which("bwrap", host)
  if (!program) return undefined
  let trial = trials.get(program)
  if (!trial) {
    trial = runToEnd(program, BWRAP_TRIAL, host, BWRAP_TRIAL_MS).then(({ code }) => code === 0)
    trials.set(program, trial)
  }
  return (await trial) ? program : undefined
}
