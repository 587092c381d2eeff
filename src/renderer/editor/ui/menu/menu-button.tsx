import { createSignal, type JSX, Show } from "solid-js"
import look from "../buttons/button.module.css"
import { Icon, type IconName } from "../icon"
import type { MenuEntry } from "./entries"
import { Popup } from "./popup"

/** A button that opens a list; the list is made anew each time. */
export function MenuButton(props: {
  /** What it holds now, given where the button is. */
  items: (button: DOMRect) => MenuEntry[]
  title: string
  /** The list ends below the button's right end. */
  atEnd?: boolean
  minWidth?: number
  class?: string
  /** Looks like a button with an icon, and needs no content. */
  icon?: IconName
  iconSize?: number
  children?: JSX.Element
}) {
  const [isOpen, setIsOpen] = createSignal(false)
  let button!: HTMLButtonElement

  function list() {
    const place = button.getBoundingClientRect()
    const { minWidth: width = 180 } = props
    return (
      <Popup
        items={props.items(place)}
        label={props.title}
        x={props.atEnd ? place.right - width : place.left}
        y={place.bottom + 2}
        minWidth={width}
        owner={button}
        onClose={() => setIsOpen(false)}
      />
    )
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        class={`${props.icon ? `${look.button} ${look.quiet} ${look.icon}` : ""} ${props.class ?? ""}`}
        aria-label={props.title}
        aria-haspopup="menu"
        aria-expanded={isOpen()}
        data-tip={props.title}
        onClick={() => setIsOpen(!isOpen())}
      >
        <Show when={props.icon} fallback={props.children}>
          {(icon) => <Icon name={icon()} size={props.iconSize} />}
        </Show>
      </button>
      <Show when={isOpen()}>{list()}</Show>
    </>
  )
}
