import { type ChildProcess, spawn } from "node:child_process"
import { randomUUID } from "node:crypto"

// An agent program starts shells, builds and servers in groups and sessions of their own, and some cut every tie to it.
// What they keep is their environment: a mark in it finds them all. A small shell holds the other end of a pipe and ends
// them once the pipe closes: when the app lets go, and also when the app falls.

const MARK = "PELMOR_RUN"

/**
 * Programs are asked first, since some have to tidy up, and get two seconds for it. Whoever was found once stays found,
 * also when it has no mark and the one that started it is gone. The shell's own command line and environment hold no mark,
 * else it would find itself.
 */
const HOLD = `
read -r mark
cat >/dev/null
for signal in TERM 0 0 0 0 0 0 0 0 0 KILL KILL KILL KILL KILL; do
  found=$({ echo "$mark"; echo $found; ps axeww -o pid= -o ppid= -o stat= -o args=; } | awk '
    NR == 1 { mark = $0; next }
    NR == 2 { for (i = 1; i <= NF; i++) known[$i] = 1; next }
    $3 !~ /^Z/ { parent[$1] = $2; if ($1 in known || index($0, mark)) ours[$1] = 1 }
    END {
      for (pid in parent) {
        for (up = pid; up in parent && !(up in ours); up = parent[up]);
        if (up in ours) print pid
      }
    }')
  [ -n "$found" ] || break
  kill -$signal $found
  [ $signal = KILL ] || sleep 0.2
done`

export class Leash {
  /** What a program's environment has to hold for the leash to hold it. */
  readonly env = { [MARK]: randomUUID() }
  readonly #holder: ChildProcess | undefined
  readonly #ended: Promise<void> = Promise.resolve()

  constructor() {
    // There programs are ended as trees, and there is no such shell.
    if (process.platform === "win32") return
    const holder = spawn("/bin/sh", ["-c", HOLD], {
      detached: true,
      stdio: ["pipe", "ignore", "ignore"],
      env: { PATH: "/usr/bin:/bin" },
    })
    this.#holder = holder
    this.#ended = new Promise((resolve) => holder.once("error", () => resolve()).once("exit", () => resolve()))
    holder.stdin?.on("error", () => {}).write(`${MARK}=${this.env[MARK]}\n`)
  }

  /** Ends all that is held; done once nothing of it is left. */
  release(): Promise<void> {
    this.#holder?.stdin?.end()
    return this.#ended
  }
}
