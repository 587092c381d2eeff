import { randomUUID } from "node:crypto"
import { existsSync } from "node:fs"
import { mkdir, readFile, rm, utimes, writeFile } from "node:fs/promises"
import { homedir } from "node:os"
import { basename, delimiter, dirname, join } from "node:path"
import type { HarnessId } from "../../../shared/chat/transcript"
import { ifUnreadable } from "../../files/if-missing"
import { exists } from "../../files/paths"
import { type HostEnv, which } from "../../programs/host-env"
import { runToEnd } from "../../programs/run-program"
import { secretNames } from "../agent-env"
import { type Roots, SYSTEM_FOLDERS } from "../folder-rule/host-folders"
import { isWithin, realPath } from "../folder-rule/paths"
import { belongings } from "./belongings"
import { bwrapBinds, doorSteps, type Mount, outerFirst, pilesOf, reading, writing } from "./mounts"
import { keptFolder, ownPlaces } from "./places"
import { findRepository } from "./repository"
import { commandShell, DOOR, HOLD, OURS } from "./scripts"
import { type Program, programFiles, setupOf } from "./setup"
import { putFile, shareSignIn } from "./sign-in"
import { socketFilter } from "./socket-filter"
import { accountsOf, linksTo, systemBinds } from "./system"

// On Linux a whole agent program lives where only its project, its own files, toolchains and the system's folders exist, on
// a network of its own. The kernel holds it, whatever a path or a command says; a card only opens more.

const DOOR_MS = 10_000

export interface Cell {
  harness: HarnessId
  /** Where all cages keep what they hold; no agent sees it. */
  cageDir: string
  /** What is open from the start. */
  roots: Roots
  /** Whose earlier starts it goes on from; without it those in the same folder. */
  keptFor?: string
}

/** The programs that make a cage. */
export interface CageTools {
  unshare: string
  bwrap: string
  /** Without it a cage has no network of its own, and commands are kept from other programs by a filter. */
  pasta?: string
}

export class Cage {
  #piles: ReadonlyMap<string, Mount[]> = new Map()
  #changing: Promise<void> = Promise.resolve()
  #isWhole = true

  private constructor(
    /** What to start instead of the program. */
    readonly start: Program,
    private readonly world: string,
    private readonly fixed: readonly Mount[],
    /** Nothing opens these. */
    private readonly repositories: readonly string[],
    private readonly end: () => Promise<void>,
  ) {}

  static async build(program: Program, { harness, cageDir, roots, keptFor }: Cell, tools: CageTools): Promise<Cage> {
    const { bin, args, env } = program
    const host: HostEnv = { env, extraDirs: [] }
    const [home, cwd] = await Promise.all([realPath(env.HOME ?? homedir()), realPath(program.cwd)])
    const own = belongings[harness]!({ home, env, cwd })
    const kept = keptFolder(cageDir, harness, keptFor ?? cwd)
    const inside = (path: string) => join(kept, "own", path)
    const places = ownPlaces(kept, home)
    const { shared = [], locks = [] } = own
    await makeFolders([...places.map(({ outside }) => outside), ...own.folders.map(inside), ...shared])
    // By this it counts as used.
    await utimes(kept, new Date(), new Date())

    const setup = await setupOf(program, own)
    const repository = await findRepository(cwd, kept, tools.bwrap, host)
    const inCage: Record<string, string> = {
      ...setup.env,
      ...{ HOME: env.HOME ?? home, TMPDIR: "/tmp", ...own.set },
      ...(repository.copy && { GIT_DISCOVERY_ACROSS_FILESYSTEM: "1" }),
    }
    const session = await openSession(cageDir, home)
    const shell = (await which("bash", host)) ?? "/bin/sh"
    const secrets = { keys: secretNames(inCage), files: own.secret }
    const script = commandShell({ shell, bwrap: tools.bwrap, bin: OURS, ...secrets })
    await writeFile(join(session.shells, "bash"), script, { mode: 0o755 })
    const filter = tools.pasta ? undefined : socketFilter()
    if (filter) await writeFile(join(session.shells, "filter"), filter)

    const isOpen = (root: string) => !repository.copy || !isWithin(repository.copy.at, root)
    const written = roots.write.filter(isOpen)
    const mounts = outerFirst([
      ...places.map(({ inside, outside }) => writing(inside, outside)),
      ...own.folders.map((folder) => writing(folder, inside(folder))),
      ...own.read.map((file) => reading(file)),
      ...[...shared, ...locks].map((file) => writing(file)),
      ...[...setup.files, ...(await programFiles(bin, host, home)), cwd].map((file) => reading(file)),
      // What lies in a folder that may be written is its own.
      ...roots.read
        .filter((root) => isOpen(root) && !written.some((open) => isWithin(open, root)))
        .map((root) => reading(root)),
      ...written.map((root) => writing(root)),
      ...(repository.own ? [reading(repository.own, session.repository)] : []),
      ...(repository.copy ? [reading(repository.copy.at, repository.copy.from)] : []),
    ])
    const named = [bin, program.cwd, env.HOME ?? home, (await which("node", host)) ?? bin]
    if (own.copied) await copySettings(own.copied[0], inside(own.copied[1]))
    const endSharing = shareSignIn(own.signIn, inside(own.signIn))

    const rules = [
      ...[...(await systemBinds()), "--ro-bind", session.shells, OURS, "--ro-bind", session.accounts, "/etc/passwd"],
      ...["--dir", home, ...bwrapBinds(mounts), ...(await linksTo(named, mounts)), "--remount-ro", "/"],
      ...["--unshare-user", "--uid", `${process.getuid!()}`, "--gid", `${process.getgid!()}`],
      ...["--unshare-pid", "--unshare-ipc", "--unshare-uts", "--die-with-parent", "--new-session", "--chdir", cwd],
    ]
    await writeFile(session.rules, rules.map((rule) => `${rule}\0`).join(""))

    const start = {
      bin: tools.unshare,
      args: [
        ...["--user", "--map-root-user", "--mount", "--propagation", "private", "sh", "-c", HOLD, "cage"],
        ...[session.world, session.network, setup.ports.join() || "none", repository.own ?? ""],
        ...[tools.unshare, tools.pasta ?? "", tools.bwrap, bin, ...args],
      ],
      cwd,
      // Some take their shell from the one variable, and some from the other.
      env: { ...inCage, SHELL: `${OURS}/bash`, PATH: [OURS, inCage.PATH].join(delimiter) },
    }
    const fixed = [...SYSTEM_FOLDERS.map((folder) => reading(folder)), ...mounts]
    const repositories = [repository.own, repository.copy?.at].filter((at) => at !== undefined)
    return new Cage(start, session.world, fixed, repositories, async () => {
      endSharing()
      await session.end()
    })
  }

  /** False when only a new start of the program opens to it all that it may reach by now. */
  get isWhole(): boolean {
    return this.#isWhole
  }

  /** Opens and closes what has changed for the program that was started as this process. */
  follow(pid: number, roots: Roots): Promise<void> {
    const changing = this.#changing.then(() => this.#follow(pid, roots))
    this.#changing = changing.catch(() => {})
    return changing
  }

  async #follow(pid: number, { write, read }: Roots): Promise<void> {
    const wanted = outerFirst([...read.map((root) => reading(root)), ...write.map((root) => writing(root))])
    const holderOf = (path: string) => this.fixed.findLast(({ at }) => isWithin(at, path))
    const isHad = ({ at, access }: Mount) => [access, "write"].includes(holderOf(at)?.access ?? "")
    const isShut = ({ at }: Mount) => this.repositories.some((repository) => isWithin(repository, at))
    const missing = wanted.filter((mount) => !isHad(mount) && !isShut(mount) && existsSync(mount.at))
    // What lies below something that the cage has from the start is hidden by it.
    const opened = missing.filter(({ at }) => !holderOf(at))
    this.#isWhole = opened.length === missing.length
    const present = this.fixed.filter(({ from }) => existsSync(from))
    const piles = pilesOf(opened, present)
    const steps = doorSteps(this.#piles, piles)
    if (steps.length === 0) return
    const enter = ["--target", `${pid}`, "--user", "--mount", "--preserve-credentials"]
    const args = [...enter, "sh", "-ec", DOOR, "door", this.world, ...steps]
    const { code, output } = await runToEnd("nsenter", args, { env: this.start.env, extraDirs: [] }, DOOR_MS)
    if (code !== 0) throw new Error(`The agent's folders could not be changed: ${output.trim()}`)
    this.#piles = piles
  }

  /** Its program has ended. */
  leave(): Promise<void> {
    return this.end()
  }
}

/** What one start of a program needs on disk, beside what is kept for the next. */
async function openSession(cageDir: string, home: string) {
  const session = join(cageDir, "open", randomUUID().slice(0, 8))
  const [world, shells, accounts] = [join(session, "world"), join(session, "bin"), join(session, "passwd")]
  // Debian's rules let `pasta` read a network's name in this place alone.
  const runtime = `/run/user/${process.getuid!()}`
  const network = join((await exists(runtime)) ? runtime : session, "netns", basename(session))
  const repository = `${world}.git`
  await makeFolders([world, `${world}.folder`, repository, shells, dirname(network)])
  await writeFile(`${world}.file`, "")
  await writeFile(accounts, accountsOf(home))
  const end = async () => {
    for (const made of [session, network]) await rm(made, { recursive: true, force: true }).catch(() => {})
  }
  return { world, shells, accounts, network, repository, rules: `${world}.args`, end }
}

async function makeFolders(folders: readonly string[]): Promise<void> {
  for (const folder of folders) await mkdir(folder, { recursive: true, mode: 0o700 })
}

async function copySettings(from: string, to: string): Promise<void> {
  const settings = await readFile(from).catch(ifUnreadable(undefined))
  if (settings) putFile(to, settings)
}
