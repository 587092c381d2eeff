import { counted } from "../../../../shared/numbers"
import type { EditorProject } from "../../project/editor-project"
import { moveInPicture } from "./move-in-picture"
import { selectedElements, unlocked } from "./selected"

/** Moves the selected elements in the picture, in its pixels. Presses that follow each other make one step. */
export async function nudge(project: EditorProject, dx: number, dy: number): Promise<void> {
  const seen = selectedElements(project.selection).filter(({ tag }) => tag !== "audio")
  const nodes = unlocked(project.timeline, seen)
  const ways = new Map(nodes.map((node) => [node, { x: dx, y: dy }]))
  const coalesce = `nudge:${nodes.map(({ source }) => source).join()}`
  await moveInPicture(project, ways, `Nudge ${counted(nodes.length, "element")}`, coalesce)
}
