import { execFile } from "node:child_process"
import type { HostEnv } from "./host-env"
import { commandLine, killTree, spawnCli } from "./programs"

// Runs a program for what it prints. A failure is part of the answer, never an error.

const ONCE_MS = 10_000
const ONCE_BYTES = 4 * 1024 * 1024

/** What a program printed, from its errors when there is nothing else; none when it failed in silence. */
export function runOnce(
  bin: string,
  args: readonly string[],
  { env }: HostEnv,
  timeoutMs = ONCE_MS,
): Promise<string | undefined> {
  const { command, args: given, shell } = commandLine(bin, args)
  const options = { env, shell, timeout: timeoutMs, maxBuffer: ONCE_BYTES, windowsHide: true }
  return new Promise((resolve) => {
    execFile(command, given, options, (error, printed, complaints) => {
      const text = printed.trim() || complaints.trim()
      resolve(error && !text ? undefined : text)
    })
  })
}

/** Waits for a program's end; gives its exit code, if it had one, and all that it printed in the order it came. */
export function runToEnd(
  bin: string,
  args: readonly string[],
  { env }: HostEnv,
  timeoutMs: number,
): Promise<{ code?: number; output: string }> {
  const child = spawnCli(bin, args, { env, stdio: ["ignore", "pipe", "pipe"] })
  let output = ""
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding("utf8").on("data", (text) => {
      output += text
    })
  }
  return new Promise((resolve) => {
    const finish = (code?: number | null) => {
      clearTimeout(limit)
      resolve({ code: code ?? undefined, output })
    }
    const limit = setTimeout(() => killTree(child).then(() => finish(child.exitCode)), timeoutMs)
    child.on("close", finish).on("error", (error) => {
      output += error.message
      finish()
    })
  })
}

/** The first version number in a text, such as "1.22.333" in "codex-cli 1.22.333 (build)". */
export function parseVersion(text: string | undefined): string | undefined {
  return /\d+\.\d+\.\d+/.exec(text ?? "")?.[0]
}
