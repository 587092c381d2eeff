import { createSignal, type JSX, Show } from "solid-js"
import type { MenuEntry } from "./entries"
import { Popup } from "./popup"

/** A button that opens a list; the list is made anew each time. */
export function MenuButton(props: {
  items: () => MenuEntry[]
  title: string
  class?: string
  disabled?: boolean
  children: JSX.Element
}) {
  const [isOpen, setIsOpen] = createSignal(false)
  let button!: HTMLButtonElement
  return (
    <>
      <button
        ref={button}
        type="button"
        class={props.class}
        disabled={props.disabled}
        aria-label={props.title}
        aria-haspopup="menu"
        aria-expanded={isOpen()}
        data-tip={props.title}
        onClick={() => setIsOpen(!isOpen())}
      >
        {props.children}
      </button>
      <Show when={isOpen()}>
        <Popup
          items={props.items()}
          label={props.title}
          x={button.getBoundingClientRect().left}
          y={button.getBoundingClientRect().bottom + 2}
          owner={button}
          onClose={() => setIsOpen(false)}
        />
      </Show>
    </>
  )
}
