/*
 * Fetches the source text of elements for copying, together with the props that are kept for them
 * outside the source. Problems are reported as notices and not thrown: a failed element drops out
 * while the others are still returned, and a failed request gives an empty list.
 */
import { CutPart, type Props, placeOf, type SceneNode } from "../../../runtime/scene/node"
import { spokenAddress } from "../../../shared/source/address"
import { keyAt } from "../../../shared/source/keyed"
import type { EditorProject } from "../project/editor-project"
import type { PreviewMount } from "../project/picture/picture"
import { errText, notify } from "../ui/toast"
import type { Copied } from "./clipboard/copies"

/** The elements with their source text, to make copies of. Those that have none are left out, and named. */
export async function sourceTexts(
  { id, main, picture }: Pick<EditorProject, "id" | "main" | "picture">,
  nodes: readonly SceneNode[],
): Promise<Copied[]> {
  // The parts of a cut clip are filtered out first and reported once, however many there are.
  // Whole elements selected with them are still copied.
  const elements = nodes.filter((node) => !(node instanceof CutPart) && node.source !== undefined)
  if (nodes.some((node) => node instanceof CutPart)) {
    notify(
      "A range of a cut clip is not an element of its own, so it cannot be copied. Select the clip in Layers to copy all of it.",
      "error",
    )
  }
  if (elements.length === 0) return []
  try {
    const sources = elements.map((node) => node.source!)
    const answers = await main.invoke("project:serialize", id, sources)
    const failed = answers.flatMap(({ source, error }) =>
      error === undefined ? [] : `${spokenAddress(source)} (${error})`,
    )
    if (failed.length > 0) notify(`Cannot copy ${failed.join(", ")}`, "error")
    // Answers are paired with elements by index, so `elements` must keep the order in which its
    // sources were sent. An element without `jsx` in its answer is skipped.
    return elements.flatMap((node, i) => {
      const { jsx, isDrawn } = answers[i] ?? {}
      return jsx === undefined ? [] : { node, jsx, isDrawn, kept: keptOf(node, picture.mount()?.overrides) }
    })
  } catch (error) {
    notify(errText(error), "error")
    return []
  }
}

/** What is said of an element beside the source, which its text doesn't have. */
function keptOf(node: SceneNode, overrides: PreviewMount["overrides"] = {}): Props | undefined {
  const place = placeOf(node)
  const kept = node.file === undefined ? undefined : overrides[node.file]
  if (!kept || !node.id || place === undefined) return undefined
  // An entry for this very place of the element wins. The entry under the bare id is used only for
  // a keyed node; for others the result is undefined.
  return kept[keyAt(node.id, place)] ?? (node.keyed ? kept[node.id] : undefined)
}
