import { homedir } from "node:os"
import { parse } from "node:path"
import type { HostEnv } from "./host-env"
import { killTree, spawnCli } from "./programs"

// Runs a program for what it prints. A failure is part of the answer, never an error.

const ONCE_MS = 10_000
const ONCE_MAX_LENGTH = 4 * 1024 * 1024

/** What a program printed, from its errors when there is nothing else; none when it failed in silence. */
export async function runOnce(
  bin: string,
  args: readonly string[],
  host: HostEnv,
  timeoutMs = ONCE_MS,
): Promise<string | undefined> {
  const printed = { stdout: "", stderr: "" }
  const { code } = await run(bin, args, host, timeoutMs, (text, stream) => {
    printed[stream] += text
    return printed[stream].length <= ONCE_MAX_LENGTH
  })
  const text = printed.stdout.trim() || printed.stderr.trim()
  return code === 0 || text ? text : undefined
}

/** Waits for a program's end; gives its exit code, if it had one, and all that it printed in the order it came. */
export async function runToEnd(
  bin: string,
  args: readonly string[],
  host: HostEnv,
  timeoutMs: number,
): Promise<{ code?: number; output: string }> {
  let output = ""
  const { code, failure = "" } = await run(bin, args, host, timeoutMs, (text) => {
    output += text
    return true
  })
  return { code, output: output + failure }
}

/** Once its time is up, or `hear` has had enough, a program ends with all that it started. */
function run(
  bin: string,
  args: readonly string[],
  { env }: HostEnv,
  timeoutMs: number,
  hear: (text: string, stream: "stdout" | "stderr") => boolean,
): Promise<{ code?: number; failure?: string }> {
  // The app may have been started in a folder from a stranger, whose settings many programs would read.
  const { root: cwd } = parse(homedir())
  const child = spawnCli(bin, args, { cwd, env, stdio: ["ignore", "pipe", "pipe"] })
  return new Promise((resolve) => {
    const finish = (code?: number | null, failure?: string) => {
      clearTimeout(limit)
      resolve({ code: code ?? undefined, failure })
    }
    const stop = () => void killTree(child).then(() => finish(child.exitCode))
    const limit = setTimeout(stop, timeoutMs)
    for (const stream of ["stdout", "stderr"] as const) {
      child[stream]?.setEncoding("utf8").on("data", (text) => {
        if (hear(text, stream)) return
        child[stream]?.destroy()
        stop()
      })
    }
    child.on("close", (code) => finish(code)).on("error", ({ message }) => finish(undefined, message))
  })
}

/** The first version number in a text, such as "1.22.333" in "codex-cli 1.22.333 (build)". */
export function parseVersion(text: string | undefined): string | undefined {
  return /\d+\.\d+\.\d+/.exec(text ?? "")?.[0]
}
