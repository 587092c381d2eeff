// What people call an element, and its icon.

import { CutPart, cutParts, isCut, type SceneNode } from "../../../runtime/scene/node"
import { srcFileName } from "../../../shared/media/src-name"
import { beginningOf } from "../../../shared/text/beginning"
import type { IconName } from "../ui/icon"

/** Without `own`, the name that it has when nobody gives it one. */
export function displayName(node: SceneNode, own = true): string {
  const { tag, props } = node
  if (node instanceof CutPart) return `${displayName(node.cut, own)} ${partLabel(node)}`
  if (own && props.name) return String(props.name)
  if (typeof props.src === "string" && props.src) return srcFileName(props.src)
  const words = tag === "text" ? textLabel(node.textContent()) : ""
  return words || (PLAIN_NAMES[tag] ?? tag.charAt(0).toUpperCase() + tag.slice(1))
}

const PLAIN_NAMES: Readonly<Record<string, string>> = {
  rect: "Rectangle",
  adjustmentLayer: "Adjustment layer",
  html: "HTML",
}

/** The range of its file that a part of a cut clip plays: "1.57-2.90". */
export function partLabel({ cut, index, props }: CutPart): string {
  const written = Array.isArray(cut.props.keep) ? cut.props.keep[index] : undefined
  const range: unknown[] = Array.isArray(written) ? written : [props.sourceIn, props.sourceOut]
  return range.map((seconds) => Number(seconds).toFixed(2)).join("-")
}

const LONGEST_LABEL = 40

/** The beginning of a text on one line. Blanks in a row show as they were typed. */
function textLabel(text: string): string {
  const line = text.trim().replace(/\s*[\r\n]\s*/g, " ")
  return beginningOf(line, LONGEST_LABEL).replace(/ {2,}/g, (blanks) => ` ${"\u00a0".repeat(blanks.length - 1)}`)
}

const TAG_ICONS: Readonly<Record<string, IconName>> = {
  scene: "frame",
  sequence: "sequence",
  group: "folder",
  text: "type",
  captions: "captions",
  image: "image",
  lottie: "media",
  video: "video",
  audio: "audio",
}

export const tagIcon = (tag: string): IconName => TAG_ICONS[tag] ?? "square"

/** What an element holds, as a list of layers shows it: the one drawn last, on top, first. A cut clip holds its parts. */
export function layerChildren(node: SceneNode): SceneNode[] {
  if (isCut(node)) return [...cutParts(node)]
  const clips = node.nodeChildren().map((child) => (child instanceof CutPart ? child.cut : child))
  return [...new Set(clips)].reverse()
}
