/*
 * Shows a plus button whose menu inserts a new child into an element. Picking an offer writes one
 * insert edit with the offer's tag and props, and separators pass through to the menu as they are.
 */
import type { Props, SceneNode } from "../../../../../runtime/scene/node"
import { MenuButton } from "../../../ui/menu/menu-button"
import { useProperties } from "../../properties"

/** What can be put into an element. */
export type Offer = { separator: true } | { separator?: undefined; label: string; tag: string; props: Props }

export function AddButton(props: { title: string; parent: SceneNode; offers: readonly Offer[] }) {
  const { write } = useProperties()

  function add(tag: string, childProps: Props): void {
    const parent = props.parent.source
    // An element without a source has nowhere to write to, so the pick does nothing.
    if (parent) write([{ kind: "insert", parent, tag, props: childProps }])
  }

  return (
    <MenuButton
      icon="plus"
      title={props.title}
      items={() =>
        props.offers.map((offer) =>
          offer.separator ? offer : { label: offer.label, run: () => add(offer.tag, offer.props) },
        )
      }
    />
  )
}
