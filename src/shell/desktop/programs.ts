import { execFile, spawn } from "node:child_process"

/** Debian's packages of the programs that are not named like theirs. */
const PACKAGES: Record<string, string> = { gio: "libglib2.0-bin", "xdg-open": "xdg-utils", "dbus-send": "dbus" }

export interface ProgramError extends Error {
  /** The exit code, or "ENOENT" for a program that is not installed. */
  code: number | string
}

/**
 * Runs a program to its end and gives what it printed. Its arguments reach it as they are: no shell reads them.
 * Fails with its last complaint, and when the signal ends it.
 */
export function run(
  program: string,
  args: string[],
  env: NodeJS.ProcessEnv = {},
  signal?: AbortSignal,
): Promise<string> {
  return new Promise((resolve, reject) => {
    const options = { signal, env: { ...process.env, ...env }, maxBuffer: 64 * 1024 * 1024, windowsHide: true }
    const child = execFile(program, args, options, (error, printed, complaints) => {
      process.off("exit", end)
      if (!error) return resolve(printed)
      const code = error.code ?? -1
      const complaint = complaints.trim().split("\n").at(-1) || `${program} ended with ${error.signal ?? code}.`
      reject(Object.assign(new Error(code === "ENOENT" ? missing(program) : complaint), { code }))
    })
    // A dialog does not outlive the app that asked.
    const end = () => child.kill()
    process.on("exit", end)
  })
}

export interface Command {
  program: string
  args: string[]
  env?: NodeJS.ProcessEnv
}

/** Starts the first of these programs that is there, and leaves it to itself: it may outlive the app. */
export function startFirst([first, ...others]: readonly Command[]): void {
  if (!first) return
  const { program, args, env } = first
  const options = { env: { ...process.env, ...env }, detached: true, stdio: "ignore", windowsHide: true } as const
  spawn(program, args, options)
    .on("error", () => startFirst(others))
    .unref()
}

export function missing(program: string): string {
  return `Pelmor needs the program ${program}: install the package ${PACKAGES[program] ?? program}, then try again.`
}

/** The paths that a dialog printed. A file name may hold a line break, but each path begins with a slash. */
export function printedPaths(printed: string): string[] {
  const paths = printed.replace(/\n$/, "")
  return paths ? paths.split(/\n(?=\/)/) : []
}
