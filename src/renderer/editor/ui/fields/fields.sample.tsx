/*
 * Sets up fields of several kinds over one record of values and logs what they report. A change
 * goes through set, which stores the value and then adds a line with name and value, and the field
 * shows the stored value again. Gesture calls land in the same log, so their order among the
 * changes can be read from it.
 */
import { createSignal, For } from "solid-js"
import { ColorField } from "./colors/color-field"
import { FieldGestures, NumberField } from "./numbers/number-field"
import { SelectField } from "./select-field"
import { SrcField } from "./src-field"
import { TextField } from "./text/text-field"

/**
 * One entry per kind: for the image tag below, the test expects the image and the sequence to be
 * offered, but not the video.
 */
const FILES = [
  { path: "day/one.png", kind: "image" },
  { path: "frames", kind: "sequence" },
  { path: "talk.mp4", kind: "video" },
]

/** The fields of Properties with a log of what they say. */
export function fields() {
  const [log, setLog] = createSignal<string[]>([])
  // Size, name, fill and blend start unset, so their fields open empty or on their fallback.
  const [props, setProps] = createSignal<Record<string, unknown>>({ x: 10, length: "2s", src: "day/one.png" })
  const say = (line: string) => setLog([...log(), line])
  // An emptied field hands over undefined, which is stored as such and logged as a word: "size
  // undefined".
  const set = (name: string) => (value: unknown) => {
    setProps({ ...props(), [name]: value })
    say(`${name} ${value}`)
  }
  const text = (name: string) => props()[name] as string | undefined
  const gestures = { begin: () => say("begin"), commit: () => say("commit"), cancel: () => say("cancel") }
  return (
    <FieldGestures.Provider value={gestures}>
      <div style={{ padding: "16px", width: "280px", display: "grid", gap: "6px", "align-content": "start" }}>
        <NumberField label="X" value={props().x} onChange={set("x")} />
        <NumberField label="Size" value={props().size} step={0.5} min={0} max={9} onChange={set("size")} />
        <NumberField label="Length" value={props().length} onChange={set("length")} />
        <TextField label="Name" value={text("name")} onChange={set("name")} />
        <ColorField label="Fill" value={props().fill} onChange={set("fill")} />
        <SelectField
          label="Blend"
          value={text("blend")}
          fallback="sourceOver"
          options={["Normal", "Multiply"].map((label) => ({
            value: label === "Normal" ? "sourceOver" : "multiply",
            label,
          }))}
          onChange={set("blend")}
        />
        <SrcField label="Src" tag="image" value={text("src")} files={FILES} onChange={set("src")} />
        <ol aria-label="Log">
          <For each={log()}>{(line) => <li>{line}</li>}</For>
        </ol>
      </div>
    </FieldGestures.Provider>
  )
}
