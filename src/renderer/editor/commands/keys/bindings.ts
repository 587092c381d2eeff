import type { EditorProject } from "../../project/editor-project"
import { commandOf, type Edited } from "../command"
import { formatKeys } from "./labels"
import type { Keys } from "./match"

interface Pressed {
  keys: Keys
  /** The binding applies only while this holds; otherwise later ones are looked at. */
  when?: (project: EditorProject) => boolean
  /** A held key runs it again and again. */
  repeat?: boolean
  /** Answered on every page, before anything else. Others wait for an open project. */
  isEverywhere?: boolean
}

/** Either the key of a command, or one that has a meaning of its own, which the list of shortcuts names. */
export type Binding = Pressed &
  (
    | { command: string; run?: (project: EditorProject, event: KeyboardEvent) => unknown }
    | {
        command?: undefined
        title: string
        section: string
        edits?: Edited
        run: (project: EditorProject, event: KeyboardEvent) => unknown
      }
  )

let offered: readonly Binding[] = []
let inTurn: readonly Binding[] = []

/** Fills the table of keys, once and after that of commands. */
export function offerBindings(bindings: readonly Binding[]): void {
  offered = bindings
  inTurn = bindings.toSorted((a, b) => demands(b) - demands(a))
}

/** Of two that match one press, the one that asks for more is meant, be it a state of the project or another key. */
const demands = ({ keys, when }: Binding) => (when ? 10 : 0) + keys.length

/** The first one that matches a press decides. */
export const allBindings = () => inTurn

/** What Space does, which counts how long it is held: a press plays, and held it is a tool. */
const SPACE: readonly Binding[] = [
  { keys: ["space"], command: "play.toggle" },
  { keys: ["space"], title: "Hand Tool While Held", section: "Tools", run: () => {} },
]

/** Every key that is answered somewhere. */
export const listedBindings = (): readonly Binding[] => [...SPACE, ...offered]

/** The shortcut that is shown beside a command. */
export function keysOf(id: string): string | undefined {
  const binding = listedBindings().find(({ command }) => command === id)
  return binding && commandOf(id) ? formatKeys(binding.keys) : undefined
}
