/*
 * Shows the time as text, and a draft in its place while somebody types. Enter and Escape both
 * just take the focus away, and the blur is what commits. Escape empties the draft first, so that
 * the commit finds nothing to seek.
 */
import { createSignal, onMount } from "solid-js"
import { formatTime, type TimeFormat } from "../../times/time-format"
import { parseTimecode } from "../../times/typed-time"
import { errText, notify } from "../../toast"
import styles from "./timecode-field.module.css"

/** Shows a time in seconds, and goes to the one that is typed in its place. */
export function TimecodeField(props: {
  label: string
  time: number
  fps: number
  format: TimeFormat
  onSeek: (time: number) => void
  /** Given for a field that comes up to be typed in, and goes with its focus. */
  onClose?: () => void
  class?: string
  tip?: string
}) {
  let field!: HTMLInputElement
  const [draft, setDraft] = createSignal<string | null>(null)
  onMount(() => {
    if (props.onClose) queueMicrotask(() => field.focus())
  })
  const shown = () => formatTime(props.time, props.format, props.fps)

  function commit(): void {
    const typed = draft()
    // Emptied before the text is parsed, so that the field goes back to the current time even
    // where parsing throws.
    setDraft(null)
    if (typed === null || typed.trim() === shown()) return
    try {
      const frame = parseTimecode(typed, props.format, props.fps, Math.round(props.time * props.fps))
      // The typed time is a frame number here: at 25 fps, frame 50 seeks to 2 seconds, and a
      // negative one to 0.
      props.onSeek(Math.max(0, frame) / props.fps)
    } catch (error) {
      notify(errText(error), "error")
    }
  }

  return (
    <input
      ref={field}
      type="text"
      class={`${styles.timecode} ${props.class ?? ""}`}
      aria-label={props.label}
      data-tip={props.tip}
      spellcheck={false}
      value={draft() ?? shown()}
      onFocus={({ currentTarget }) => {
        setDraft(shown())
        currentTarget.select()
      }}
      onInput={({ currentTarget }) => setDraft(currentTarget.value)}
      on:keydown={(event) => {
        if (event.key === "Escape") setDraft(null)
        if (event.key !== "Escape" && event.key !== "Enter") return
        event.stopPropagation()
        event.currentTarget.blur()
      }}
      onBlur={() => {
        commit()
        props.onClose?.()
      }}
    />
  )
}
