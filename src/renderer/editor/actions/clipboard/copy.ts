import type { SceneNode } from "../../../../runtime/scene/node"
import type { RemoveEdit } from "../../../../shared/source/edits"
import { captionsOf } from "../../cuts/clips/captions-of"
import { clipboard } from "../../elements/clipboard"
import { countedClips } from "../../elements/counted-clips"
import { planClearKeys } from "../../lanes/keyframes/key-edits"
import { inPaintOrder } from "../../lanes/landing/paint-order"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import { notify } from "../../ui/toast"
import { selectedElements, unlocked } from "../selection/selected"
import { sourceTexts } from "../source-text"
import { clipboardItem } from "./copies"
import { withFootage } from "./footage"

export async function copy(project: EditorProject): Promise<void> {
  if (await take(project, selectedElements(project.selection))) notify(`Copied ${countedClips(clipboard.items)}`)
}

export async function cut(project: EditorProject): Promise<void> {
  const nodes = unlocked(project.timeline, selectedElements(project.selection))
  // They go with their clip, and come back with it.
  const taken = await take(project, [...new Set([...nodes, ...nodes.flatMap(captionsOf)])])
  if (!taken) return
  project.selection.select(null)
  const gone = taken.map(({ node }) => node)
  const others = gone.filter(({ tag }) => tag !== "keyframe")
  const edits = others.map(({ source }): RemoveEdit => ({ kind: "remove", source: source! }))
  const keys = planClearKeys(gone.filter(({ tag }) => tag === "keyframe"))
  await project.edits.write([...edits, ...keys], undefined, `Cut ${countedClips(clipboard.items)}`)
}

/** Puts the elements on the clipboard, with what paints first as the first; other programs get their text. */
async function take(project: EditorProject, nodes: ReturnType<typeof selectedElements>) {
  const copied = await sourceTexts(project, inPaintOrder(nodes))
  if (copied.length === 0) return undefined
  const items = copied.map((each) => clipboardItem(project.picture, each, seenSpan(project.picture, each.node)))
  clipboard.items = withFootage(project.libraries, items)
  clipboard.twins = new Set(copied.map(({ node }) => node.source!))
  navigator.clipboard.writeText(copied.map(({ jsx }) => jsx).join("\n")).catch(() => {})
  return copied
}

/** When it plays, up to the end of what holds it. */
function seenSpan(picture: Picture, node: SceneNode): [start: number, end: number] | undefined {
  const span = picture.sceneSpan(node)
  const [, end] = picture.playedSpan(node) ?? []
  return span && end !== undefined && end > span[0] ? [span[0], end] : span
}
