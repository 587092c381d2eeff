import { createHash, randomUUID } from "node:crypto"
import { existsSync } from "node:fs"
import { mkdir, rename, rm, writeFile } from "node:fs/promises"
import { basename, join } from "node:path"
import type { SessionOptions } from "../session"
import { SANDBOX_EXEC, type ShellSandboxKind, shellSandboxKind } from "./confinement"
import type { Roots } from "./host-folders"
import { isWithin, realHome, realPath } from "./paths"
import { bwrapArgs, seatbeltProfile } from "./sandbox-rules"

// For an agent program without a sandbox of its own: it gets a script as its shell, which runs each command under the
// folder rule. The rule lies in a file that no such command can write, and is read anew for each.

const POSIX_SHELLS = ["sh", "bash", "zsh", "dash", "ksh"]
const NO_RULE = "Pelmor: the sandbox rule is missing, so this command did not run."

export class ShellSandbox {
  /** What makes the agent program use it. */
  readonly env: Record<string, string>
  readonly #folder: string
  readonly #kind: ShellSandboxKind
  #written = ""
  #writing: Promise<void> = Promise.resolve()

  private constructor(folder: string, kind: ShellSandboxKind, shell: string) {
    this.#folder = folder
    this.#kind = kind
    this.env = {
      SHELL: join(folder, "shell"),
      PELMOR_SANDBOX_SHELL: shell,
      PELMOR_SANDBOX_RULES: join(folder, "rules"),
    }
  }

  /** A sandbox that holds the chat's folders as they are now; none where none can run. */
  static async open({ chatId, sandboxDir, gate, env }: SessionOptions): Promise<ShellSandbox | undefined> {
    const kind = await shellSandboxKind(env)
    if (!kind || !sandboxDir) return undefined
    const roots = await gate.roots()
    const real = await realPath(sandboxDir)
    const isExposed = roots.write.some((root) => isWithin(root, real))
    const base = isExposed ? await sandboxFallback(sandboxDir) : sandboxDir
    const folder = join(base, `${chatId}-${randomUUID().slice(0, 8)}`)
    const sandbox = new ShellSandbox(folder, kind, realShell(env.env.SHELL ?? process.env.SHELL))
    await mkdir(folder, { recursive: true })
    await writeFile(sandbox.env.SHELL!, wrapper(kind), { mode: 0o755 })
    await sandbox.update(roots)
    return sandbox
  }

  /** The next command runs under the rule for these folders. */
  update(roots: Roots): Promise<void> {
    const writing = this.#writing.then(() => this.#write(roots))
    this.#writing = writing.catch(() => {})
    return writing
  }

  dispose(): Promise<void> {
    return rm(this.#folder, { recursive: true, force: true }).catch(() => {})
  }

  async #write(roots: Roots): Promise<void> {
    const home = await realHome()
    const rule =
      this.#kind.name === "seatbelt"
        ? seatbeltProfile(roots, home)
        : bwrapArgs(roots, home)
            .map((arg) => `${arg}\0`)
            .join("")
    if (rule === this.#written) return
    const file = this.env.PELMOR_SANDBOX_RULES!
    const next = `${file}.${process.pid}.tmp`
    await writeFile(next, rule)
    await rename(next, file)
    this.#written = rule
  }
}

/** A closed part of the home folder, for an app whose own data lies where commands may write. */
export async function sandboxFallback(sandboxDir: string): Promise<string> {
  const instance = createHash("sha256").update(sandboxDir).digest("hex").slice(0, 12)
  return join(await realHome(), ".cache", "pelmor", "sandbox", instance)
}

/** A person's shell of another family can't run what agents write. */
export function realShell(shell = "", platform = process.platform): string {
  if (POSIX_SHELLS.includes(basename(shell)) && existsSync(shell)) return shell
  if (platform === "darwin") return "/bin/zsh"
  return existsSync("/bin/bash") ? "/bin/bash" : "/bin/sh"
}

function wrapper(kind: ShellSandboxKind): string {
  const command =
    kind.name === "seatbelt"
      ? `exec ${SANDBOX_EXEC} -f "$PELMOR_SANDBOX_RULES" "$SHELL" "$@"`
      : `exec ${JSON.stringify(kind.program)} --args 3 "$SHELL" "$@" 3< "$PELMOR_SANDBOX_RULES"`
  return `#!/bin/sh
# Runs the agent's shell commands inside the chat's folder rule.
if [ -z "$PELMOR_SANDBOX_RULES" ] || [ ! -r "$PELMOR_SANDBOX_RULES" ]; then
  echo "${NO_RULE}" >&2
  exit 126
fi
SHELL="$PELMOR_SANDBOX_SHELL"; export SHELL
${command}
`
}
