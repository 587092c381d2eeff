import type { InsertEdit } from "../../../shared/source/edits"
import { isRemoval } from "../attributes"
import { type Batch, type Located, refuse } from "../batch"
import { drawnBy, rootsOfUse } from "../components/uses"
import { withFreshIds } from "../markup"
import { isKeyed } from "../overrides"
import type { SourceFile } from "../source/file"
import { namesLacking, refuseNames } from "./names"
import { placed, placeForNew } from "./place"
import { set } from "./props"

/** Uses a component once more, as a copy of what it drew does. */
export async function insertUse(batch: Batch, edit: InsertEdit, parent: Located, component: string): Promise<void> {
  const again = async (waiting: SourceFile) => {
    waiting.flush()
    return insertUse(batch, edit, await batch.locateSingle(edit.parent), component)
  }
  // It may go beside something that comes in with the same batch.
  if (!parent.file.pending.isEmpty) return again(parent.file)
  const { file, element, anchor } = await placeForNew(batch, parent, edit)
  if (!file.pending.isEmpty) return again(file)
  const isTimed = edit.props?.start !== undefined || edit.props?.end !== undefined
  if (isTimed && (await rootsOfUse(batch, { file, element }, component)).length > 1) {
    refuse(`<${component}> draws several elements, each at its own time. Put it into a group, and copy that`)
  }
  const { markup, id } = withFreshIds(edit.jsx!.trim(), file.ids)
  const lacking = namesLacking(markup, element)
  if (lacking.length > 0) refuseNames(lacking)
  file.change([placed(file, element, anchor, markup).splice])
  const [use] = file.tree.withId(id)
  if (!use) return
  // A component may have no id. Until all edits are made, this one is found by it.
  const isOwn = /^\s*<[^>]*\sid=/.test(edit.jsx!)
  if (!isOwn) {
    file.follow(id, use.node.start!)
    batch.newUses.push({ file, id })
  }
  const drawn = await drawnBy(batch, { file, element: use })
  if (drawn === undefined) return
  batch.answerNew(edit.source, drawn)
  const props = Object.entries(edit.props ?? {}).filter(([prop, value]) => prop !== "id" && !isRemoval(value))
  if (props.length === 0) return
  // Said like any other change of what it draws: at the use, or beside the source.
  const change = { kind: "set" as const, source: drawn, props: Object.fromEntries(props) }
  if (isKeyed(change)) batch.beside.push(change)
  else await set(batch, change)
}
