import { EventEmitter } from "node:events"
import { join } from "node:path"
import { appEnv } from "../../../shared/env"
import { Failure, invalidInput } from "../../../shared/failure"
import { ifUnreadable } from "../../files/if-missing"
import { exists } from "../../files/paths"
import { serial } from "../../files/serial"
import { log } from "../../log/log"
import { SKILL_NAME } from "../../projects/settings"
import { newerVersion } from "../../updates/newer-version"
import { installSkill } from "./install"
import {
  changeState,
  clearStaging,
  installedSkills,
  isEdited,
  isSkill,
  type LibraryPlace,
  type LibraryState,
  libraryPlace,
  moveAway,
  newStaging,
  readState,
  sweep,
} from "./installed"
import { isCompatible, type LibrarySkill, readIndex } from "./skill-index"

/** The index that everybody's app reads. None is published yet, and without one the library is empty. */
const LIBRARY_URL = ""

const FIRST_CHECK_MS = 30_000
const CHECK_EVERY_MS = 6 * 60 * 60_000
const INDEX_WITHIN_MS = 15_000

/** What people see of a skill in the library. */
export interface LibraryEntry extends LibrarySkill {
  /** The version that is on this machine; "?" for one that the library knows nothing of. */
  installed?: string
  /** There is a newer version than that. */
  update: boolean
  /** This app can use it. */
  compatible: boolean
  /** How much of it has arrived, in percent, while it does. */
  installing?: number
}

export interface LibraryView {
  status: "idle" | "checking"
  /** When the index was last read, in milliseconds since the Unix epoch. */
  checkedAt?: number
  /** Why the last look that somebody asked for brought nothing. */
  error?: string
  skills: LibraryEntry[]
  /** Skills on this machine that the library has no more. */
  orphans: { name: string; version: string }[]
}

type OnPercent = (percent: number) => void

interface Uses {
  /** The projects folder, which can change while the app runs. */
  root(): string
  /** The app's own. */
  version: string
}

/**
 * Skills that are published for everybody, in folders beside the person's own. They are kept up to date without a
 * question, for nobody else writes there; what the person has changed or taken out all the same stays so.
 */
export class SkillLibrary extends EventEmitter<{ changed: [view: LibraryView] }> {
  /** None until it has been read. */
  #index: readonly LibrarySkill[] | undefined
  #checkedAt: number | undefined
  #error: string | undefined
  #reading: Promise<boolean> | undefined
  readonly #percents = new Map<string, number>()
  #timers: NodeJS.Timeout[] = []
  #hasNews = false
  #isTelling = false

  constructor(private readonly uses: Uses) {
    super()
  }

  start({ looksByItself }: { looksByItself: boolean }): void {
    const place = this.#place()
    void inTurn(place, () => sweep(place))
    if (!looksByItself || !address() || appEnv("SKILLS_URL") === "off") return
    const check = () => void this.check({ isAsked: false })
    this.#timers = [setTimeout(check, FIRST_CHECK_MS).unref(), setInterval(check, CHECK_EVERY_MS).unref()]
  }

  stop(): void {
    for (const timer of this.#timers) clearTimeout(timer)
  }

  async view(): Promise<LibraryView> {
    const place = this.#place()
    const state = readState(place).catch(ifUnreadable<LibraryState>({ installed: {}, removed: [] }))
    const [{ installed }, there] = await Promise.all([state, installedSkills(place)])
    const versionOf = (name: string) => (there.includes(name) ? (installed[name]?.version ?? "?") : undefined)
    const index = this.#index ?? []
    return {
      status: this.#reading ? "checking" : "idle",
      checkedAt: this.#checkedAt,
      error: this.#error,
      skills: index.map((skill) => {
        const [version, compatible] = [versionOf(skill.name), this.#fits(skill)]
        const isOld = version === "?" || newerVersion(skill.version, version ?? "")
        return {
          ...skill,
          installed: version,
          compatible,
          update: compatible && isOld,
          installing: this.#percents.get(skill.name),
        }
      }),
      orphans: there
        .filter((name) => !index.some((skill) => skill.name === name))
        .map((name) => ({ name, version: versionOf(name)! })),
    }
  }

  /** Reads the index, and then installs and updates what that asks for. */
  async check({ isAsked = true } = {}): Promise<LibraryView> {
    if (this.#reading) return this.view()
    this.#error = undefined
    this.#reading = this.#readIndex(isAsked)
    this.#tell()
    const isRead = await this.#reading
    this.#reading = undefined
    this.#tell()
    if (isRead) await this.#sync()
    return this.view()
  }

  /** Installs a skill that somebody wants, or brings it up to date. */
  async install(name: string): Promise<LibraryView> {
    // The answer may be on its way.
    await this.#reading
    if (!this.#index?.length) await this.check()
    const skill = this.#index?.find((skill) => skill.name === name)
    if (!skill) throw new Failure("not-found", `The library has no skill ${name}. Refresh the library and try again.`)
    if (!this.#fits(skill)) {
      const { title, version, minAppVersion } = skill
      throw new Failure(
        "unsupported",
        `${title} ${version} needs Pelmor ${minAppVersion} or newer. Update Pelmor first (Help > Check for Updates).`,
      )
    }
    const place = this.#place()
    // It shows from the start: the turn may come only after others have arrived.
    await this.#whileShown(name, (onPercent) =>
      inTurn(place, async () => {
        const { removed } = await readState(place)
        if (removed.includes(name)) {
          await changeState(place, (state) => {
            state.removed = removed.filter((other) => other !== name)
          })
        }
        await installSkill(place, skill, onPercent)
      }),
    )
    return this.view()
  }

  async remove(name: string): Promise<LibraryView> {
    if (!SKILL_NAME.test(name)) throw invalidInput(`"${name}" is not a skill name.`)
    const place = this.#place()
    await inTurn(place, async () => {
      const staging = newStaging(place, name)
      await moveAway(join(place.folder, name), staging)
      await clearStaging(place, name, staging)
      // Before the index has been read, any skill may be one that everybody gets.
      const comesBack = this.#index?.find((skill) => skill.name === name)?.default ?? !this.#index
      await changeState(place, ({ installed, removed }) => {
        delete installed[name]
        if (comesBack && !removed.includes(name)) removed.push(name)
      })
      log("info", `[library] removed ${name}`)
    })
    this.#tell()
    return this.view()
  }

  #place(): LibraryPlace {
    return libraryPlace(this.uses.root())
  }

  #fits({ minAppVersion }: LibrarySkill): boolean {
    return isCompatible(minAppVersion, this.uses.version)
  }

  /** Tells whether it could be read. */
  async #readIndex(isAsked: boolean): Promise<boolean> {
    const index = address()
    try {
      if (index) {
        const fresh = new URL(index)
        fresh.searchParams.set("t", Date.now().toString(36))
        const reply = await fetch(fresh, { signal: AbortSignal.timeout(INDEX_WITHIN_MS) })
        if (!reply.ok) throw new Error(`the library answered ${reply.status}`)
        this.#index = readIndex(await reply.json(), index)
      }
      this.#checkedAt = Date.now()
      return true
    } catch (error) {
      log("warn", `[library] check failed: ${(error as Error).message}`)
      if (isAsked) this.#error = "The skill library could not be reached. Check your connection and try again."
      return false
    }
  }

  async #sync(): Promise<void> {
    const place = this.#place()
    for (const skill of this.#index ?? []) {
      if (!this.#fits(skill)) continue
      const { name } = skill
      await inTurn(place, async () => {
        // Much may have happened while others were downloaded.
        if (!(await isWanted(place, skill))) return
        const isThere = await exists(join(place.folder, name))
        const install = (onPercent: OnPercent) => installSkill(place, skill, onPercent)
        await this.#whileShown(name, install).catch(({ message }: Error) => {
          log("warn", `[library] could not ${isThere ? "update" : "install"} ${name}: ${message}`)
        })
      })
    }
  }

  /** Tells how much of a skill has arrived, until the work on it is over. */
  async #whileShown(name: string, work: (onPercent: OnPercent) => Promise<void>): Promise<void> {
    const onPercent = (percent: number) => {
      if (this.#percents.get(name) === percent) return
      this.#percents.set(name, percent)
      this.#tell()
    }
    onPercent(0)
    try {
      await work(onPercent)
    } finally {
      this.#percents.delete(name)
      this.#tell()
    }
  }

  /** One view after another: each is read from the disk, and an old one must not come last. */
  async #tell(): Promise<void> {
    this.#hasNews = true
    if (this.#isTelling) return
    this.#isTelling = true
    while (this.#hasNews) {
      this.#hasNews = false
      this.emit("changed", await this.view())
    }
    this.#isTelling = false
  }
}

function address(): string {
  const given = appEnv("SKILLS_URL")
  return given && given !== "off" ? given : LIBRARY_URL
}

const inTurn = <T>({ folder }: LibraryPlace, work: () => Promise<T>) => serial(`library#${folder}`, work)

/** Whether a skill is to be installed without anybody's asking. */
async function isWanted(place: LibraryPlace, { name, version, default: isForAll }: LibrarySkill): Promise<boolean> {
  const folder = join(place.folder, name)
  const { installed, removed } = await readState(place)
  const known = installed[name]
  // A folder that went without the app's help was removed, too.
  if (!(await isSkill(folder))) return isForAll && !known && !removed.includes(name)
  return !known || (newerVersion(version, known.version) && !(await isEdited(place, folder)))
}
