// What an effect goes on, and the edit that puts it there.

import type { SceneNode } from "../../../../runtime/scene/node"
import type { Edit } from "../../../../shared/source/edits"
import type { EffectEntry, EffectKind } from "./catalog"

/** The elements whose own pixels a grade reaches. */
export const GRADABLE: ReadonlySet<string> = new Set([
  "rect",
  "video",
  "image",
  "lottie",
  "text",
  "html",
  "surface",
  "captions",
])

/** They draw a stroke and cast a shadow. */
const STYLED: ReadonlySet<string> = new Set(["rect", "video", "image", "lottie", "text", "html", "surface"])
/** They move letters. */
const FOR_TEXT: ReadonlySet<unknown> = new Set(["appearWord", "appearChar", "scramble"])

export interface FitContext {
  /** The side of the clip that it was dropped on, on the timeline. */
  side?: "video" | "audio" | "caption"
  /** Whether the next clip of the sequence starts where this one ends. */
  abuts(node: SceneNode): boolean
}

type Rule = (entry: EffectEntry, node: SceneNode, context: FitContext) => string | undefined

const RULES: Record<EffectKind, Rule> = {
  audio({ name }, { tag }, { side }) {
    if (tag !== "audio" && tag !== "video") return `${name} is for sound. Use it on an audio clip.`
    return side === "video" ? `${name} is for sound. Drop it on the clip's A lane.` : undefined
  },
  effect: ({ name }, node, { side }) =>
    isSeen(node, side) ? undefined : `${name} changes the picture. Drop it on a V clip.`,
  style: ({ name }, node, { side }) =>
    isSeen(node, side) && STYLED.has(node.tag) ? undefined : `${name} needs a box or text, and this clip is neither.`,
  animation({ name, props }, node, { side }) {
    if (!isSeen(node, side)) return `${name} moves the picture. Drop it on a V clip.`
    return FOR_TEXT.has(props.type) && node.tag !== "text" ? `${name} only works on text.` : undefined
  },
  look({ name }, node, { side }) {
    if (!isSeen(node, side)) return `${name} grades the picture. Drop it on a V clip.`
    if (GRADABLE.has(node.tag)) return undefined
    return `${name} grades a clip's own pixels, and this ${node.tag} has none. Use it on a video, image, shape or text.`
  },
  transition({ name }, node, { side, abuts }) {
    if (!isSeen(node, side)) return `${name} changes the picture. Drop it on a V clip.`
    if (node.parent?.tag !== "sequence") {
      return `${name} plays between two clips of a sequence. This clip is not in one. Select both clips, choose Add Layer in the Clip menu, and add it again.`
    }
    return abuts(node) ? undefined : `${name} needs a next clip that starts where this one ends.`
  },
}

const isSeen = ({ tag }: SceneNode, side: FitContext["side"]) => tag !== "audio" && side !== "audio"

/** Why an effect can't go on a clip, if it can't. */
export const refusal: Rule = (entry, node, context) => RULES[entry.kind](entry, node, context)

export function planEffect({ kind, tag, props }: EffectEntry, node: SceneNode): Edit {
  const { source, keyed } = node
  if (tag === undefined) return { kind: "set", source: source!, props: { ...props }, ...(keyed && { keyed }) }
  // A grade keeps what else it says.
  const grade = kind === "look" ? node.childrenOf("colorGrade").find((grade) => grade.source !== undefined) : undefined
  return grade
    ? { kind: "set", source: grade.source!, props: { ...props } }
    : { kind: "insert", parent: source!, tag, props: { ...props } }
}

/** Names the step of history. */
export function effectLabel({ name, kind }: EffectEntry, edits: readonly Edit[]): string {
  const on = (word: string) => (edits.length === 1 ? "" : ` ${word} ${edits.length} clips`)
  const changed = kind === "look" ? edits.filter((edit) => edit.kind === "set").length : 0
  if (changed === 0) return `Add ${name}${on("to")}`
  return changed === edits.length ? `Change look to ${name}${on("on")}` : `Apply ${name}${on("to")}`
}
