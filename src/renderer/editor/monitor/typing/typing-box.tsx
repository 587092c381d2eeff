/*
 * Lets a text be typed right on the picture. A textarea takes the keys and holds the text and the
 * selection, while the picture draws the letters; this box lays caret, selection and composed
 * stretch over them, under the same matrix as the drawn text. Input goes from the field to
 * `typing`, and the layout that the monitor then draws gives the places for the marks. The way
 * back is the pointer, which is mapped into the text and sets the field's selection. A key or the
 * loss of focus ends the typing.
 */
import { createMemo, createSignal, Index, onCleanup, onMount, Show, untrack } from "solid-js"
import type { Rect } from "../../../../runtime/draw/box"
import { newCanvas } from "../../../../runtime/draw/canvas"
import { inverse, mapPoint } from "../../../../runtime/draw/matrix"
import { measureWith } from "../../../../runtime/text/measure"
import { track } from "../../ui/pointer-drag"
import type { DrawnBox } from "../canvas/drawn"
import type { ProgramMonitor } from "../canvas/program-monitor"
import { caretAt, placeAt, selected, type WidthOf } from "./caret"
import { createTextRange } from "./text-range"
import type { Typing } from "./typing"
import styles from "./typing-box.module.css"

/**
 * One canvas of a single pixel serves all measurements of a box, as only the widths of letters are
 * wanted from it.
 */
const measuring = () => {
  const sizeOf = measureWith(newCanvas(1, 1), "top")
  const width: WidthOf = (style, chars) => sizeOf(style, chars).width
  return width
}

/** The caret and the selection on the letters that the picture itself draws. */
export function TypingBox(props: {
  monitor: ProgramMonitor
  typing: Typing /** The typing was ended by a key, so the keys need another place to go to. */
  onEnd: () => void
}) {
  const { monitor, typing } = props
  const widthOf = measuring()
  // Where the text begins that an input method is still composing; undefined when there is none.
  const [composed, setComposed] = createSignal<number>()
  let keys!: HTMLTextAreaElement

  // Keeps the last box while the text has no drawn one, so that caret and field don't jump away in
  // between.
  const box = createMemo((last: DrawnBox | undefined) => {
    const typed = typing.typed()
    return (typed && monitor.drawn().boxOf(typed.node)) ?? last
  })
  const words = () => box()?.words
  // The field is passed as a function because it doesn't exist yet when this line runs.
  const { range, readRange, goTo, anchor, beside, selectWord } = createTextRange(() => keys, typing.text)
  const marks = createMemo(() => {
    const drawn = words()
    const { from, to, caret } = range()
    const start = composed()
    if (!drawn) return { selection: [], composed: [], caret: { x: 0, y: 0, width: 0, height: 0 } }
    return {
      selection: selected(drawn, from, to, widthOf),
      composed: start === undefined ? [] : selected(drawn, start, Math.max(from, to), widthOf),
      caret: caretAt(drawn, caret, widthOf),
    }
  })

  function press(event: KeyboardEvent): void {
    // The editor's shortcuts have no part in what is typed.
    event.stopPropagation()
    // While composing, Enter and Escape belong to the input method and mustn't end the typing.
    if (event.isComposing) return
    const isMod = event.metaKey || event.ctrlKey
    if (event.key === "Escape" || (event.key === "Enter" && isMod)) {
      event.preventDefault()
      // Once the focus goes elsewhere, blur calls `finish` too, so it has to bear a second call.
      typing.finish()
      props.onEnd()
      return
    }
    const drawn = words()
    // Only plain or shifted arrows up and down, Home and End get a place here. All other keys,
    // such as ArrowLeft or Enter alone, are left to the field.
    const at = drawn && !isMod && !event.altKey ? beside(event.key, drawn, widthOf) : undefined
    if (at === undefined) return
    event.preventDefault()
    goTo(at, event.shiftKey ? anchor() : undefined)
  }

  function pointAt({ clientX, clientY }: PointerEvent): number {
    const [shown, back] = [box(), inverse(box()?.matrix ?? [0, 0, 0, 0, 0, 0])]
    // Measured from the parent of the box, because the matrix leads from the text to there. With a
    // scale of 2 and a shift of 100 and 50, the point 140, 70 is 20, 10 in the text.
    const { left, top } = keys.parentElement!.parentElement!.getBoundingClientRect()
    // Without words, or with a matrix that can't be reversed, the place is the start of the text.
    if (!shown?.words || !back) return 0
    return placeAt(shown.words, typing.text(), mapPoint(back, { x: clientX - left, y: clientY - top }), widthOf)
  }

  function pressLetters(event: PointerEvent): void {
    if (event.button !== 0) return
    const from = pointAt(event)
    goTo(from, event.shiftKey ? anchor() : undefined)
    // The pressed place is the anchor of the drag and the pointer has the caret, so a drag towards
    // the start selects backward.
    track(
      (move) => goTo(pointAt(move), from),
      () => {},
    )
  }

  onMount(() => {
    keys.focus()
    // A text that is still as it was gets selected whole, and the first letter typed replaces it.
    if (typing.text() === typing.writing()?.before) keys.select()
    readRange()
    // The field also moves its caret by itself, as with ArrowLeft, and this event tells of it.
    document.addEventListener("selectionchange", readRange)
    onCleanup(() => document.removeEventListener("selectionchange", readRange))
  })

  // Pixels here are those of the text before the matrix; the transform of the box scales and turns
  // them.
  const place = ({ x, y, width, height }: Rect) => ({
    left: `${x}px`,
    top: `${y}px`,
    width: `${width}px`,
    height: `${height}px`,
  })

  // `--pixel` is the size of one pixel of the parent in the box's own units: 0.25 at a scale of 4.
  // The field gets its value once, untracked, since it is the source of the text and setting it
  // again could disturb the caret.
  return (
    <div
      class={styles.box}
      style={{
        width: `${box()?.width ?? 0}px`,
        height: `${box()?.height ?? 0}px`,
        transform: `matrix(${box()?.matrix.join()})`,
        "--pixel": 1 / Math.hypot(box()?.matrix[0] ?? 1, box()?.matrix[1] ?? 0),
      }}
      on:pointerdown={pressLetters}
      // Else the field would lose the keys, and the typing would be over.
      on:mousedown={(event) => event.preventDefault()}
      on:dblclick={selectWord}
    >
      <Index each={marks().selection}>{(rect) => <i class={styles.selected} style={place(rect())} />}</Index>
      <Index each={marks().composed}>{(rect) => <i class={styles.composed} style={place(rect())} />}</Index>
      <Show when={range().from === range().to}>
        {/* It starts to blink anew where it has gone. */}
        <Show when={`${range().caret} ${typing.text()}`} keyed>
          <i
            class={styles.caret}
            style={{ left: `${marks().caret.x}px`, top: `${marks().caret.y}px`, height: `${marks().caret.height}px` }}
          />
        </Show>
      </Show>
      <textarea
        ref={keys}
        class={styles.keys}
        aria-label="Text"
        spellcheck={false}
        style={{
          left: `${marks().caret.x}px`,
          top: `${marks().caret.y}px`,
          height: `${marks().caret.height}px`,
          "font-size": `${marks().caret.height * 0.8}px`,
        }}
        value={untrack(typing.text)}
        onInput={({ currentTarget }) => {
          typing.setText(currentTarget.value)
          // The selection has already moved with the input, so it is read at once and not only
          // with the next event.
          readRange()
        }}
        on:compositionstart={() => setComposed(keys.selectionStart)}
        on:compositionend={() => setComposed(undefined)}
        on:keydown={press}
        on:blur={typing.finish}
      />
    </div>
  )
}
