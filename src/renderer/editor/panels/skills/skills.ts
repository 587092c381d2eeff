import { createEffect, createSignal, on } from "solid-js"
import { askedFileOf, skillFile } from "../../project/asked-file"
import type { EditorProject } from "../../project/editor-project"
import { perProject } from "../../project/per-project"
import { attempt, errText, notify } from "../../ui/toast"
import { newSkillAsked } from "./list/new-skill"
import type { BrokenSkill, OwnScope, Scope, SkillRow } from "./scopes"
import type { SkillFile } from "./skill/skill-files"

/** One skill with its files. */
export interface Skill {
  name: string
  scope: Scope
  /** Its SKILL.md. */
  path: string
  dir: string
  files: SkillFile[]
}

/** What says the same as before leaves the panel as it is under the person's hands. */
const isSame = (next: unknown, last: unknown) => JSON.stringify(next) === JSON.stringify(last)

/** What the panel shows: all skills, one of them by its name, a form for a new one, or the library. */
export type Shown = "list" | "new" | "library" | { skill: string }

export type Skills = ReturnType<typeof createSkills>

/** The skills that agents follow in a project. They are read and changed by the agents' own tool. */
export const skillsOf = perProject(createSkills)

function createSkills(project: EditorProject) {
  const { id, main } = project
  const [rows, setRows] = createSignal<readonly SkillRow[] | undefined>(undefined, { equals: isSame })
  const [broken, setBroken] = createSignal<readonly BrokenSkill[]>([], { equals: isSame })
  /** Names of those that the project follows, in its order. */
  const [used, setUsed] = createSignal<readonly string[]>([])
  const [workspace, setWorkspace] = createSignal<string>()
  const [shown, setShown] = createSignal<Shown>("list")
  const [skill, setSkill] = createSignal<Skill | undefined>(undefined, { equals: isSame })
  /** What is being done, in words; nothing else can be done meanwhile. */
  const [busy, setBusy] = createSignal<string>()
  /** Only the newest read counts. */
  let reads = 0

  const call = (given: object) => main.invoke("skills:call", { projectId: id, ...given })

  async function load(): Promise<void> {
    const read = ++reads
    const place = shown()
    const name = typeof place === "object" ? place.skill : undefined
    const [list, names, home, opened] = await Promise.all([
      (call({ action: "list" }) as Promise<{ skills: SkillRow[]; broken?: BrokenSkill[] }>).catch((error) => {
        notify(errText(error), "error")
        return { skills: [], broken: [] }
      }),
      main.invoke("project:skills-used", id).catch(() => []),
      main.invoke("workspace:of", id).catch(() => undefined),
      name ? (call({ action: "read", name }) as Promise<Skill>).catch(() => undefined) : undefined,
    ])
    if (read !== reads) return
    setRows(list.skills)
    setBroken(list.broken ?? [])
    setUsed(names)
    setWorkspace(home?.name)
    setSkill(opened)
    // Somebody has deleted it.
    if (name && !opened) setShown("list")
  }

  /** Changes skills as agents do, and says why if it can't; tells whether it worked. */
  async function change(doing: string, operations: readonly object[], scope?: OwnScope): Promise<boolean> {
    setBusy(doing)
    try {
      await call({ operations, scope })
      return true
    } catch (error) {
      notify(errText(error), "error")
      return false
    } finally {
      setBusy(undefined)
      void load()
    }
  }

  function show(place: Shown): void {
    const isOther = typeof place !== "object" || skill()?.name !== place.skill
    if (isOther) setSkill(undefined)
    setShown(place)
    void load()
  }

  async function use(name: string, isOn: boolean): Promise<void> {
    setUsed((names) => [...names.filter((used) => used !== name), ...(isOn ? [name] : [])])
    try {
      setUsed(await main.invoke("project:skills-used", id, name, isOn))
    } catch (error) {
      notify(errText(error), "error")
      void load()
    }
  }

  createEffect(on(newSkillAsked, (count) => count > 0 && setShown("new"), { defer: true }))

  return {
    project,
    rows,
    broken,
    used,
    workspace,
    shown,
    skill,
    busy,
    show,
    use,
    change,
    /** Shows the folder of a skill that has to be mended. */
    reveal: ({ dir }: BrokenSkill) => attempt(() => main.invoke("app:open-path", dir)),
    isUsed: (name: string) => used().includes(name),
    /** A file of a skill as text, beside Program. */
    open: (name: string, file?: string) => void askedFileOf(project)[1](skillFile(name, file)),
    async create(name: string, content: string, scope: OwnScope): Promise<boolean> {
      const isMade = await change("Making the skill…", [{ action: "create", name, content }], scope)
      if (isMade) show({ skill: name })
      return isMade
    },
    /** Makes one's own of a skill that can't be changed; it counts in place of that. */
    async copy(name: string): Promise<void> {
      const isCopied = await change("Copying the skill…", [{ action: "copy", name }], "global")
      if (isCopied) notify(`${name} is yours now, for every workspace. The library's own stays as it is.`)
    },
    /** Has a skill count elsewhere. */
    async move({ name, scope }: Pick<Skill, "name" | "scope">, to: OwnScope): Promise<void> {
      const isThere = await change("Moving the skill…", [{ action: "copy", name }], to)
      if (isThere) await change("Moving the skill…", [{ action: "delete", name }], scope as OwnScope)
    },
    async remove({ name, scope }: Pick<Skill, "name" | "scope">): Promise<void> {
      if (!(await change("Deleting the skill…", [{ action: "delete", name }], scope as OwnScope))) return
      notify(`${name} is deleted. Its folder lies in skills-archive, in case you want it back.`)
      show("list")
    },
    /** Follows what others do to skills, until the operation that it gives is called. */
    follow(): () => void {
      const isOurs = (changed: string) => changed === id && void load()
      const again = () => void load()
      const stops = [
        main.on("project:skills-changed", isOurs),
        main.on("skills:changed", again),
        // Each percent of a download is told.
        main.on("skill-library:changed", ({ skills }) => {
          if (skills.every(({ installing }) => installing === undefined)) again()
        }),
      ]
      addEventListener("focus", again)
      again()
      return () => {
        for (const stop of stops) stop()
        removeEventListener("focus", again)
      }
    },
  }
}
