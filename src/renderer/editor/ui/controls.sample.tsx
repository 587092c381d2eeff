import { createSignal } from "solid-js"
import { Button, IconButton } from "./buttons/button"
import { Segments } from "./buttons/segments"
import { Tabs } from "./buttons/tabs"
import { ask } from "./dialog/ask"
import { Checkbox } from "./fields/checkbox"
import { ColorField } from "./fields/color-field"
import { NumberField } from "./fields/number-field"
import { SelectField } from "./fields/select-field"
import { Slider } from "./fields/slider"
import { SrcField } from "./fields/src-field"
import { TextBox } from "./fields/text-box"
import { TextField } from "./fields/text-field"
import { TimecodeField } from "./fields/timecode-field"
import { MenuBar } from "./menu/menu-bar"
import { Empty } from "./notices/empty"
import { Progress } from "./notices/progress"
import { notify } from "./toast"

const edit = () => [
  { label: "Undo Move element", hint: "Ctrl+Z", run: () => notify("Undone") },
  { label: "Redo", hint: "Ctrl+Shift+Z", disabled: true },
  { separator: true as const },
  { label: "Snapping", checked: true, keepOpen: true },
  { label: "Trim", items: [{ label: "Ripple" }, { label: "Roll", items: [{ label: "To Playhead" }] }] },
]

export function controls() {
  const [tab, setTab] = createSignal("a")
  const [mode, setMode] = createSignal("ease")
  const [x, setX] = createSignal<number | undefined>(120.5)
  const [color, setColor] = createSignal<string | undefined>("#e5ae4a")
  const [blend, setBlend] = createSignal<string | undefined>()
  const [src, setSrc] = createSignal<string | undefined>("footage/day one/A001_C003_long_name.mov")
  const [isOn, setIsOn] = createSignal(true)
  return (
    <div style={{ padding: "16px", display: "grid", gap: "12px", width: "320px", background: "var(--panel)" }}>
      <MenuBar menus={["File", "Edit", "Clip"].map((name) => ({ name, entries: edit }))} />
      <div style={{ display: "flex", gap: "8px" }}>
        <Button
          onClick={async () =>
            notify(
              String(
                await ask({
                  title: "Move 2 files to the trash?",
                  body: "They are used in 3 clips.",
                  list: ["/footage/day one/A001.mov", "/footage/day one/A002.mov"],
                  confirm: "Move to Trash",
                  danger: true,
                }),
              ),
            )
          }
        >
          Plain
        </Button>
        <Button kind="primary">Export</Button>
        <IconButton icon="undo" label="Undo" keys="Ctrl+Z" />
        <IconButton icon="razor" label="Razor" pressed />
      </div>
      <Tabs
        label="Panels"
        tabs={[
          { id: "a", label: "Project" },
          { id: "b", label: "Effects" },
        ]}
        chosen={tab()}
        onChoose={setTab}
      />
      <Segments
        label="Interpolation"
        options={["hold", "ease", "spring"].map((value) => ({ value, label: value }))}
        value={mode()}
        onPick={setMode}
      />
      <NumberField
        label="X"
        value={x()}
        onChange={setX}
        unit="px"
        keyCtl={{ state: "key", toggle: () => notify("key") }}
      />
      <TextField label="Name" value="" placeholder="Title" onChange={() => {}} />
      <ColorField label="Fill" value={color()} onChange={setColor} keyCtl={{ state: "track", toggle: () => {} }} />
      <SelectField
        label="Blend"
        value={blend()}
        fallback="normal"
        options={[
          { value: "normal", label: "Normal" },
          { value: "multiply", label: "Multiply" },
        ]}
        onChange={setBlend}
      />
      <SrcField label="Src" tag="video" value={src()} files={[{ path: "a.mp4", kind: "video" }]} onChange={setSrc} />
      <TextBox icon="search" placeholder="Search" label="Search" />
      <Checkbox checked={isOn()} onChange={setIsOn}>
        Burn in captions
      </Checkbox>
      <Slider label="Opacity" min={0} max={1} value={0.4} />
      <TimecodeField label="Time" time={12.5} fps={25} format="timecode" onSeek={() => {}} />
      <Progress label="Export" value={0.4} />
      <Empty icon="marker" title="No markers">
        Press M to mark this moment.
      </Empty>
    </div>
  )
}
