import type { EditorProject } from "../../project/editor-project"
import { commandOf } from "../command"
import { formatKeys } from "./labels"
import type { Keys } from "./match"

interface Pressed {
  keys: Keys
  /** The binding applies only while this holds; otherwise later ones are looked at. */
  when?: (project: EditorProject) => boolean
  /** A held key runs it again and again. */
  repeat?: boolean
}

/** Either the key of a command, or one that has a meaning of its own, which the list of shortcuts names. */
export type Binding = Pressed &
  (
    | { command: string; run?: (project: EditorProject, event: KeyboardEvent) => unknown }
    | {
        command?: undefined
        title: string
        section: string
        run: (project: EditorProject, event: KeyboardEvent) => unknown
      }
  )

interface Offered {
  /** Answered on every page, before anything else. */
  everywhere: readonly Binding[]
  /** Answered in an open project; the first one that matches a press decides. */
  editor: readonly Binding[]
}

let offered: Offered = { everywhere: [], editor: [] }

/** Fills the table of keys, once and after that of commands. */
export function offerBindings(bindings: Offered): void {
  offered = bindings
}

export const allBindings = () => offered

/** What Space does, which counts how long it is held: a press plays, and held it is a tool. */
const SPACE: readonly Binding[] = [
  { keys: ["space"], command: "play.toggle" },
  { keys: ["space"], title: "Hand Tool While Held", section: "Tools", run: () => {} },
]

/** Every key that is answered somewhere. */
export const listedBindings = (): readonly Binding[] => [...offered.everywhere, ...SPACE, ...offered.editor]

/** The shortcut that is shown beside a command. */
export function keysOf(id: string): string | undefined {
  const binding = listedBindings().find(({ command }) => command === id)
  return binding && commandOf(id) ? formatKeys(binding.keys) : undefined
}
