// What Properties knows of one prop: how it is set, within which limits, and what counts while the source has none.

import type { Props, SceneNode } from "../../../../runtime/scene/node"
import type { PropRule } from "../../elements/params/prop-rules"
import { optionLabel } from "../../elements/words"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import type { SelectOption } from "../../ui/menu/select"

type Control = "number" | "percent" | "time" | "color" | "flag" | "choice" | "text" | "lines" | "src" | "list" | "data"

type Usual = (node: SceneNode, project: EditorProject) => unknown

export interface Prop extends PropRule {
  name: string
  label: string
  control: Control
  /** What counts where the source says nothing. */
  usual?: string | number | boolean | Usual
  /** Keyframes can change it. */
  isAnimated?: boolean
  /** Shown where nothing is written, in place of what counts. */
  placeholder?: string
  min?: number
  max?: number
  /** What an arrow key or a dragged pixel adds. */
  step?: number | ((node: SceneNode) => number)
  unit?: string
  options?: readonly SelectOption[]
  /** What changes with it, so that all else stays as it is. */
  along?: (picture: Picture, node: SceneNode, value: unknown) => Props
  /** Whether the element has any use for it now. */
  isShown?: (node: SceneNode) => boolean
}

type Rest = Omit<Prop, "name" | "label" | "control">

const maker =
  (control: Control, common: Rest = {}) =>
  (name: string, label: string, rest: Rest = {}): Prop => ({ name, label, control, ...common, ...rest })

export const number = maker("number")
/** A number that keyframes can change. */
export const animated = maker("number", { isAnimated: true })
/** A share that people see in percent. */
export const percent = maker("percent", { isAnimated: true, usual: 0 })
export const time = maker("time")
export const color = maker("color", { isAnimated: true })
export const flag = maker("flag", { usual: false })
export const text = maker("text")
/** Text of several lines. */
export const lines = maker("lines")
export const src = maker("src")
/** Words or numbers, typed with commas between them. */
export const list = maker("list")
/** A list or a record, as it is written. */
export const data = maker("data")

/** One of some words of the source. The first one counts where none is written, unless another one is named. */
export function choice(name: string, label: string, words: readonly string[], rest: Rest = {}): Prop {
  return { name, label, control: "choice", options: named(words), usual: words[0], ...rest }
}

const named = (words: readonly string[]): SelectOption[] => words.map((value) => ({ value, label: optionLabel(value) }))

export function stepOf({ step, control }: Prop, node: SceneNode, picture: Picture): number {
  if (step === undefined) return control === "time" ? 1 / picture.fps() : 1
  return typeof step === "function" ? step(node) : step
}

/** What counts for an element where the source says nothing. */
export function usualOf({ usual }: Prop, node: SceneNode, project: EditorProject): unknown {
  return typeof usual === "function" ? usual(node, project) : usual
}
