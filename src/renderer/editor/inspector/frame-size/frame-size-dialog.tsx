/*
 * Lets one pick a format or type both sides, and applies the result when the form is submitted.
 * One size signal feeds the select, the boxes and the note, so a typed size finds its format and a
 * picked format fills the boxes. An invalid size may stand in the signal while typing, but apply
 * lets none through.
 */
import { createSignal, Show } from "solid-js"
import { Button } from "../../ui/buttons/button"
import { Dialog } from "../../ui/dialog/dialog"
import { TextBox } from "../../ui/fields/text/text-box"
import { Select } from "../../ui/menu/select"
import { FRAME_FORMATS, FRAME_MAX, FRAME_MIN, type FrameSize, formatOf, reframeNote, validSide } from "./frame-formats"
import styles from "./frame-size-dialog.module.css"

const OPTIONS = FRAME_FORMATS.map(({ name, width, height }) => ({ value: name, label: `${name} · ${width}×${height}` }))

interface FrameSizeDialogProps {
  /** As the scene writes it. */
  width: unknown
  height: unknown
  /** Both sides at once; not called where the size is the one from before. */
  onApply: (size: FrameSize) => void
  onClose: () => void
}

/** Changes a scene's frame, and says what that does to its elements. */
export function FrameSizeDialog(props: FrameSizeDialogProps) {
  // Read once, as the size to compare with later. A side that is absent, zero or no number becomes
  // 1920 or 1080, and submitting that unchanged writes nothing.
  const start = { width: Number(props.width) || 1920, height: Number(props.height) || 1080 }
  const [size, setSize] = createSignal<FrameSize>(start)
  const isValid = () => validSide(size().width) && validSide(size().height)

  function apply(): void {
    // A submit can come from the keyboard too, so validity is checked here and not left to the
    // button.
    if (!isValid()) return
    const { width, height } = size()
    if (width !== start.width || height !== start.height) props.onApply({ width, height })
    props.onClose()
  }

  // One box for either side; the other side is carried over from the signal. An emptied box gives
  // Number("") = 0, which is below the minimum, so it is marked wrong and the format falls back to
  // Custom.
  const side = (name: keyof FrameSize, letter: string, label: string) => (
    <span class={styles.side}>
      {letter}
      <TextBox
        type="number"
        label={label}
        min={FRAME_MIN}
        max={FRAME_MAX}
        step={1}
        value={size()[name]}
        wrong={!validSide(size()[name])}
        onInput={({ currentTarget }) => setSize({ ...size(), [name]: Number(currentTarget.value) })}
      />
    </span>
  )

  return (
    <Dialog
      title="Change Frame Size"
      width={360}
      onClose={props.onClose}
      onSubmit={apply}
      buttons={
        <>
          <Button onClick={props.onClose}>Cancel</Button>
          <Button kind="primary" type="submit" disabled={!isValid()}>
            Apply
          </Button>
        </>
      }
    >
      <div class={styles.rows}>
        <span>Format</span>
        <Select
          title="Format"
          value={formatOf(size().width, size().height) || undefined}
          options={OPTIONS}
          placeholder="Custom"
          onChange={(name) => {
            // The key comes from OPTIONS, built from the same table, so a format is found. Its
            // name is left out of the size.
            const { width, height } = FRAME_FORMATS.find((format) => format.name === name)!
            setSize({ width, height })
          }}
        />
        <span>Size</span>
        <div class={styles.sides}>
          {side("width", "W", "Width")}
          {side("height", "H", "Height")}
        </div>
      </div>
      <Show
        when={isValid()}
        fallback={
          <p class={styles.invalid}>
            Each side is a whole number of pixels from {FRAME_MIN} to {FRAME_MAX}.
          </p>
        }
      >
        <Show when={reframeNote(start, size())}>{(note) => <p>{note()}</p>}</Show>
      </Show>
    </Dialog>
  )
}
