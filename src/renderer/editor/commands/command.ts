// Every action of the editor is one row: menus, buttons, keys and search all run it by its id.

import type { EditorProject } from "../project/editor-project"
import { project, route } from "../project/route"
import type { IconName } from "../ui/icon"
import type { MenuName, SubmenuName } from "./menu-names"

/** Clips and which are selected, the steps of history, what is marked, or the tool in hand. */
export type Edited = "clips" | "history" | "markers" | "tools"

interface Row {
  /** A family, a point and a name: "edit.undo". */
  id: string
  title: string
  /** What else people call it, for the search. */
  words?: string
  icon?: IconName
  /** Without one it is reached by search and buttons alone. */
  menu?: MenuName
  submenu?: SubmenuName
  /** What it changes, where its keys have to rest at times. */
  edits?: Edited
  /** Orders the rows of a menu; a rule stands between one group and the next. */
  group?: number
}

export interface Command extends Row {
  /** What menus call it now, where that depends on what is chosen. */
  label?(): string
  isEnabled?(): boolean
  /** For what can be on or off. */
  isChecked?(): boolean
  run(): unknown
}

export interface ProjectCommand extends Row {
  label?(project: EditorProject): string
  isEnabled?(project: EditorProject): boolean
  isChecked?(project: EditorProject): boolean
  run(project: EditorProject): unknown
}

/** The open project, while its page is on show. */
export function currentProject(): EditorProject | undefined {
  return route().name === "project" ? (project() ?? undefined) : undefined
}

/** Commands that work on the open project; elsewhere they can't run. */
export function projectCommands(rows: readonly ProjectCommand[]): Command[] {
  return rows.map((row) => {
    const { label, isEnabled, isChecked, run, ...place } = row
    const whenOpen = <Answer>(answer: (project: EditorProject) => Answer, otherwise: Answer) => {
      const open = currentProject()
      return open ? answer(open) : otherwise
    }
    return {
      ...place,
      ...(label && { label: () => whenOpen(label, row.title) }),
      ...(isChecked && { isChecked: () => whenOpen(isChecked, false) }),
      isEnabled: () => whenOpen((open) => isEnabled?.(open) ?? true, false),
      run: () => whenOpen<unknown>(run, undefined),
    }
  })
}

/** What a command of another room does instead of its own while this holds. */
export interface Substitute extends Pick<ProjectCommand, "isEnabled" | "run"> {
  command: string
  when(project: EditorProject): boolean
}

function substituted(command: Command, { when, isEnabled: canRun, run }: Substitute): Command {
  const atWork = () => {
    const open = currentProject()
    return open && when(open) ? open : undefined
  }
  return {
    ...command,
    isEnabled() {
      const open = atWork()
      return open ? (canRun?.(open) ?? true) : isEnabled(command)
    },
    run() {
      const open = atWork()
      return open ? run(open) : command.run()
    },
  }
}

const table = new Map<string, Command>()
let offered: readonly Substitute[] = []

/** Fills the table, once and before anything is drawn. */
export function offerCommands(commands: readonly Command[], substitutes: readonly Substitute[] = []): void {
  offered = substitutes
  for (const command of commands) {
    if (table.has(command.id)) throw new Error(`Two commands are called ${command.id}.`)
    const own = substitutes.filter((substitute) => substitute.command === command.id)
    table.set(command.id, own.reduce(substituted, command))
  }
}

/** All rows, in the order in which menus and lists show them. */
export const allCommands = (): readonly Command[] => [...table.values()]

export const commandOf = (id: string): Command | undefined => table.get(id)

/** Whether a command does what another room has for it now. */
export const isSubstituted = (id: string, project: EditorProject): boolean =>
  offered.some(({ command, when }) => command === id && when(project))

export const isEnabled = ({ isEnabled }: Command): boolean => isEnabled?.() ?? true

/** Runs a command if it can run now. */
export function run(id: string): void {
  const command = table.get(id)
  if (command && isEnabled(command)) command.run()
}

export const labelOf = (command: Command): string => command.label?.() ?? command.title

/** Where it is found: "Clip: Track: Mute Track". */
export const pathOf = (command: Command): string =>
  [command.menu, command.submenu, labelOf(command)].filter((part) => part !== undefined).join(": ")
