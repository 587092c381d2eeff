import { homedir } from "node:os"
import { isAbsolute, join, normalize, relative, resolve } from "node:path"
import type { Access } from "../../calls/named-files"
import { holdsPrivate, type Roots, systemReadable } from "./host-folders"
import { HOME, isDeviceFile, isWithin, placesOf, realHome, realPath } from "./paths"

/** A path that a tool call names, as the call wrote it, and what it would do there. */
export interface Reach {
  path: string
  access: Access
  /** The call looks at all that is in the folder. */
  isWhole?: boolean
}

/** A reach that needs the person's word. */
export interface OutsideReach extends Reach {
  /** The folder that the path starts from. */
  cwd: string
  /** Where it really leads. */
  real: string
}

/** A folder that the agent knows by one path, and that really is at another. */
export interface Place {
  inside: string
  outside: string
}

export interface FolderPolicy {
  /** Read and written. */
  workspace: string[]
  /** Only read. */
  readable: string[]
  /** Whether the system's own folders may be read too. */
  system?: boolean
  /** What an agent in a cage has of its own, read and written. */
  places?: Place[]
}

interface Grant {
  root: string
  access: Access
  /** It ends with the turn. */
  turn: boolean
}

/** What the agent of one chat may reach on disk without asking, and what the person has allowed it since. */
export class FolderGate {
  #workspace: string[] = []
  #readable: string[] = []
  #home = homedir()
  #system = false
  #places: Place[] = []
  #grants: Grant[] = []
  #resolving: Promise<void> = Promise.resolve()

  constructor(policy?: FolderPolicy) {
    if (policy) void this.setPolicy(policy)
  }

  /** Replaces the folders and keeps what the person has allowed. */
  setPolicy({ workspace, readable, system = false, places = [] }: FolderPolicy): Promise<void> {
    this.#system = system
    this.#places = places
    const written = [...workspace, ...places.map(({ outside }) => outside)]
    const resolving = Promise.all([realRoots(written), realRoots(readable), realHome()]).then(([write, read, home]) => {
      if (this.#resolving !== resolving) return
      this.#workspace = write
      this.#readable = read
      this.#home = home
    })
    this.#resolving = resolving
    return resolving
  }

  /** Where a path of the agent's leads: what it has of its own stands elsewhere by the same name. */
  placeOf(path: string): string {
    const known = path.replace(HOME, () => this.#home)
    const place = this.#places.find(({ inside }) => isAbsolute(known) && isWithin(inside, normalize(known)))
    if (!place) return path
    const isOpened = [...this.#workspace, ...this.#readable, ...this.#grants.map(({ root }) => root)].some(
      (root) => isWithin(place.inside, root) && isWithin(root, normalize(known)),
    )
    return isOpened ? path : join(place.outside, relative(place.inside, normalize(known)))
  }

  /** What a sandbox has to let through. */
  async roots(): Promise<Roots> {
    await this.#resolved()
    const granted = (access: Access) => this.#grants.filter((grant) => grant.access === access).map(({ root }) => root)
    return {
      write: [...this.#workspace, ...granted("write")],
      read: [...this.#readable, ...granted("read")],
    }
  }

  async grant(paths: readonly string[], access: Access, { turn = false } = {}): Promise<void> {
    for (const path of paths) {
      const root = await realPath(resolve(path))
      const isCovered = this.#grants.some(
        (grant) => grant.root === root && includes(grant.access, access) && (!grant.turn || turn),
      )
      if (!isCovered) this.#grants.push({ root, access, turn })
    }
  }

  /** Drops what was allowed for this turn only; true when there was something, which a sandbox has to close again. */
  endTurn(): boolean {
    const kept = this.#grants.filter(({ turn }) => !turn)
    const dropped = kept.length < this.#grants.length
    this.#grants = kept
    return dropped
  }

  /** Judges a real path by the folders as they are now. */
  allows(real: string, access: Access, withGrants = true, isWhole = false): boolean {
    const holds = (root: string) => isWithin(root, real)
    if (this.#workspace.some(holds)) return true
    const isSystems = systemReadable(real, this.#home) && !(isWhole && holdsPrivate(real, this.#home))
    const isOpen = this.#readable.some(holds) || (this.#system && isSystems)
    if (access === "read" && isOpen) return true
    return withGrants && this.#grants.some((grant) => holds(grant.root) && includes(grant.access, access))
  }

  /**
   * The reaches that are not allowed: one for each real path, writes first. Without grants it tells what only the
   * person's word lets through.
   */
  async outside(reaches: readonly Reach[], cwd: string, withGrants = true): Promise<OutsideReach[]> {
    await this.#resolved()
    const found = new Map<string, OutsideReach>()
    for (const reach of reaches) {
      if (!reach.path || isDeviceFile(reach.path)) continue
      for (const real of await placesOf(this.placeOf(reach.path), cwd)) {
        if (isDeviceFile(real) || this.allows(real, reach.access, withGrants, reach.isWhole)) continue
        if (!found.has(real) || reach.access === "write") found.set(real, { ...reach, cwd, real })
      }
    }
    const all = [...found.values()]
    return [...all.filter(({ access }) => access === "write"), ...all.filter(({ access }) => access === "read")]
  }

  /** The latest policy wins, so one that was set meanwhile is waited for too. */
  async #resolved(): Promise<void> {
    const resolving = this.#resolving
    await resolving
    if (resolving !== this.#resolving) await this.#resolved()
  }
}

const includes = (given: Access, wanted: Access) => given === wanted || given === "write"

const realRoots = (folders: readonly string[]) =>
  Promise.all([...new Set(folders)].filter(Boolean).map((folder) => realPath(resolve(folder))))
