import { existsSync } from "node:fs"
import { rename, rm, writeFile } from "node:fs/promises"
import { basename, delimiter, join } from "node:path"
import { which } from "../../programs/host-env"
import { secretNames } from "../agent-env"
import type { SessionOptions } from "../session"
import { hasCommandSandbox, SANDBOX_EXEC } from "./confinement"
import type { Roots } from "./host-folders"
import { realHome } from "./paths"
import { seatbeltProfile } from "./seatbelt"
import { sessionFolder } from "./session-folder"

// On macOS, for an agent program without a sandbox of its own: what it takes for its shell is a script, which runs each
// command under the folder rule, without the person's keys. The rule lies in a file that no such command can write, and is
// read anew for each.

/** How a program finds the shell for its commands: by the variable, or as `bash` on the search path. */
export type ShellChoice = "SHELL" | "PATH"

const POSIX_SHELLS = ["sh", "bash", "zsh", "dash", "ksh"]
const NO_RULE = "Pelmor: the sandbox rule is missing, so this command did not run."

export class ShellSandbox {
  /** What makes the agent program use it. */
  readonly env: Record<string, string>
  readonly #folder: string
  #written = ""
  #writing: Promise<void> = Promise.resolve()

  private constructor(folder: string, shell: string, choice: Record<string, string>) {
    this.#folder = folder
    this.env = { ...choice, PELMOR_SANDBOX_SHELL: shell, PELMOR_SANDBOX_RULES: join(folder, "rules") }
  }

  /**
   * A sandbox that holds the chat's folders as they are now; none where none can run. Its commands get the environment of
   * the agent program without the keys in it.
   */
  static async open(
    { chatId, sandboxDir, gate, env }: SessionOptions,
    agentEnv: Record<string, string>,
    choice: ShellChoice = "SHELL",
  ): Promise<ShellSandbox | undefined> {
    if (!sandboxDir || !(await hasCommandSandbox())) return undefined
    const folder = await sessionFolder({ chatId, sandboxDir, gate })
    const byPath = choice === "PATH"
    const shell = byPath ? await which("bash", env) : realShell(env.env.SHELL ?? process.env.SHELL)
    const script = join(folder, byPath ? "bash" : "shell")
    const path = [folder, agentEnv.PATH].join(delimiter)
    const sandbox = new ShellSandbox(folder, shell ?? "/bin/bash", byPath ? { PATH: path } : { SHELL: script })
    await writeFile(script, wrapper(folder, secretNames(agentEnv)), { mode: 0o755 })
    await sandbox.update(await gate.roots())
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
    const rule = seatbeltProfile(roots, await realHome())
    if (rule === this.#written) return
    const file = this.env.PELMOR_SANDBOX_RULES!
    const next = `${file}.${process.pid}.tmp`
    await writeFile(next, rule)
    await rename(next, file)
    this.#written = rule
  }
}

/** A person's shell of another family can't run what agents write. */
function realShell(shell = "", platform = process.platform): string {
  if (POSIX_SHELLS.includes(basename(shell)) && existsSync(shell)) return shell
  if (platform === "darwin") return "/bin/zsh"
  return existsSync("/bin/bash") ? "/bin/bash" : "/bin/sh"
}

function wrapper(folder: string, hidden: readonly string[]): string {
  return `#!/bin/sh
# Runs the agent's shell commands inside the chat's folder rule.
if [ -z "$PELMOR_SANDBOX_RULES" ] || [ ! -r "$PELMOR_SANDBOX_RULES" ]; then
  echo "${NO_RULE}" >&2
  exit 126
fi
SHELL="$PELMOR_SANDBOX_SHELL"; export SHELL
# What runs inside finds the real one.
PATH="\${PATH#${quoted(`${folder}:`)}}"; export PATH
unset ${hidden.filter((name) => /^[A-Za-z_]\w*$/.test(name)).join(" ")}
exec ${SANDBOX_EXEC} -f "$PELMOR_SANDBOX_RULES" "$SHELL" "$@"
`
}

const quoted = (word: string) => `'${word.replaceAll("'", "'\\''")}'`
