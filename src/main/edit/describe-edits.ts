/*
 * Names a batch by dropping the edits flagged `mayStay`, then letting the kind and number of the
 * rest pick the wording.
 */
import { counted } from "../../shared/numbers"
import type { Edit, SetEdit } from "../../shared/source/edits"

/** What a batch is called in the history when its caller has no name for it. */
export function describeEdits(batch: readonly Edit[]): string {
  const edits = batch.filter((edit) => !("mayStay" in edit && edit.mayStay))
  const [first] = edits
  if (!first) return "Change view"
  const isOne = edits.length === 1
  const count = counted(edits.length, "element")
  // Past this check all edits share the first one's kind, so the switch may read that one alone.
  if (edits.some(({ kind }) => kind !== first.kind)) return `Change ${count}`
  switch (first.kind) {
    case "set":
      return isOne ? describeSet(first) : `Change ${count}`
    case "insert":
      if (!isOne) return `Add ${count}`
      return first.jsx ? "Paste element" : `Add ${first.tag}`
    case "remove":
      return `Delete ${count}`
    case "move":
      return `Move ${count}`
    case "variable":
      return isOne ? `Change ${first.name}` : `Change ${edits.length} values`
    case "wrap":
      return "Group"
    case "unwrap":
      return "Ungroup"
    default:
      return "Edit"
  }
}

function describeSet({ props = {}, text }: SetEdit): string {
  const names = Object.keys(props).sort()
  // Compared with undefined because an empty string counts too: `x` with text "" gives "Edit
  // text".
  if (text !== undefined) return "Edit text"
  if (names.length === 1) return `Change ${names[0]}`
  // The names are sorted, so width and height join to "height,width" in whichever order they were
  // given.
  return names.join() === "height,width" ? "Change size" : "Change element"
}
