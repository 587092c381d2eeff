import { types as t } from "@babel/core"
import type { InsertEdit, Props } from "../../../shared/source/edits"
import { isRemoval, propSplices } from "../attributes"
import { type Batch, type Located, refuse } from "../batch"
import { withFreshIds } from "../markup"
import { definitionOf } from "./components"
import { namesLacking, refuseNames } from "./names"
import { placed, placeForNew } from "./place"
import { givenName } from "./props"
import { drawnBy, rootsOf } from "./uses"

/** Uses a component once more, as a copy of what it drew does. */
export async function insertUse(batch: Batch, edit: InsertEdit, parent: Located, component: string): Promise<void> {
  const { file, element, anchor } = await placeForNew(batch, parent, edit)
  if (!file.pending.isEmpty) {
    file.flush()
    return insertUse(batch, edit, await batch.locateSingle(edit.parent), component)
  }
  const props = await propsOfUse(batch, { file, element }, component, edit.props)
  const { markup, id } = withFreshIds(edit.jsx!.trim(), file.ids, props)
  const lacking = namesLacking(markup, element)
  if (lacking.length > 0) refuseNames(lacking)
  file.change([placed(file, element, anchor, markup).splice])
  let [use] = file.tree.withId(id)
  // The id was there to find it by: a component may have none.
  if (use && !/^\s*<[^>]*\sid=/.test(edit.jsx!)) {
    const { start } = use.node
    file.change(propSplices(file.tree, use, { id: undefined }))
    use = file.tree.elements.find(({ node }) => node.start === start)
  }
  const drawn = use && (await drawnBy(batch, { file, element: use }))
  if (drawn !== undefined) batch.answerNew(edit.source, drawn)
}

/** What the use says for its first element to have these props. */
async function propsOfUse(batch: Batch, near: Located, name: string, props: Props = {}): Promise<Props> {
  const component = await definitionOf(batch, near.file, near.element, name)
  const node = component?.place.node
  const [root] = component && t.isFunction(node) ? rootsOf(component.file, node) : []
  const entries = Object.entries(props).filter(([prop, value]) => prop !== "id" && !isRemoval(value))
  return Object.fromEntries(
    entries.map(([prop, value]) => {
      const given = root && t.isFunction(node) ? givenName(node, root, prop) : undefined
      return [given ?? refuse(`<${name}> has its own \`${prop}\`. Write ${prop}={props.${prop}} in it`), value]
    }),
  )
}
