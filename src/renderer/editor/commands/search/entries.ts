import type { Main } from "../../project/main"
import { openProject } from "../../project/open-project"
import { type ListedProject, listProjects } from "../../project/project-info"
import type { IconName } from "../../ui/icon"
import { allCommands, isEnabled, pathOf, run } from "../command"
import { keysOf } from "../keys/bindings"
import { holdsWords } from "./holds-words"

/** Something that the search finds. */
export interface Entry {
  title: string
  /** It is found by these, too. */
  words?: string
  icon: IconName
  hint?: string
  run(): unknown
}

/** Everything that can be done now: the commands, then the projects that can be opened. */
export function entriesOf(projects: readonly ListedProject[]): Entry[] {
  const commands = allCommands().filter((command) => command.id !== "view.search" && isEnabled(command))
  return [
    ...commands.map((command) => ({
      title: pathOf(command),
      words: command.words,
      icon: command.icon ?? "chevronRight",
      hint: keysOf(command.id),
      run: () => run(command.id),
    })),
    ...projects
      .filter(({ available }) => available)
      .map(({ id, name }) => ({ title: `Open ${name}`, icon: "folder" as const, run: () => openProject(id) })),
  ]
}

/** The entries whose title or other names hold every word of the query, in their own order. */
export const matching = (entries: readonly Entry[], query: string): Entry[] =>
  entries.filter(({ title, words = "" }) => holdsWords(`${title} ${words}`, query))

export const listedProjects = (main: Main) => listProjects(main).catch((): ListedProject[] => [])
