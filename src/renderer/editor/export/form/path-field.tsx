/*
 * Shows a path in a text field, shortened from its start to the room there is, and whole while the
 * field has focus. A ResizeObserver puts the width into a signal, and the text follows from that,
 * the path and the focus. Edits go up trimmed through `onChange`; blank ones are dropped.
 */
import { createSignal, onCleanup, onMount } from "solid-js"
import { Button } from "../../ui/buttons/button"
import { TextBox } from "../../ui/fields/text/text-box"
import { ellipsizeStart } from "../file-path"
import { Setting } from "./setting"

const canvas = document.createElement("canvas").getContext("2d")!

/** Where a file goes: its name and its nearest folder show, and all of it once it is edited. */
export function PathField(props: { path: string; onChange: (path: string) => void; onChoose: () => void }) {
  const [room, setRoom] = createSignal(0)
  const [isEdited, setEdited] = createSignal(false)
  let input!: HTMLInputElement

  onMount(() => {
    const observer = new ResizeObserver(() => setRoom(input.clientWidth - 2))
    observer.observe(input)
    onCleanup(() => observer.disconnect())
  })

  function shown(): string {
    // Before the first measurement the room is 0, and the whole path shows.
    if (isEdited() || room() <= 0) return props.path
    // All path fields share the one canvas, so the font is set before each measuring.
    canvas.font = getComputedStyle(input).font
    return ellipsizeStart(props.path, room(), (text) => canvas.measureText(text).width)
  }

  return (
    <Setting label="File name / location">
      <TextBox
        ref={input}
        label="File name / location"
        data-tip={props.path}
        value={shown()}
        onFocus={() => {
          // Comes first because Solid updates at once: the caret and the scroll below then work on
          // the whole path.
          setEdited(true)
          input.setSelectionRange(input.value.length, input.value.length)
          input.scrollLeft = input.scrollWidth
        }}
        onBlur={() => setEdited(false)}
        onChange={() => input.value.trim() && props.onChange(input.value.trim())}
        onKeyDown={({ key }) => key === "Enter" && input.blur()}
      />
      <Button aria-label="Choose where to save" tip="Choose where to save" onClick={() => props.onChoose()}>
        …
      </Button>
    </Setting>
  )
}
