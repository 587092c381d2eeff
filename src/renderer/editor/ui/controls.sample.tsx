/*
 * Draws two pages to look at: a grid with a row for each kind of control and a column for each
 * state, and a list of the icons. A state is forced by a `data-forced` attribute, so hover, press
 * and focus show without a pointer or keyboard. Buttons take that attribute as a prop; other
 * controls are wrapped in `Forced`, which sets it on their elements once they are drawn. Below the
 * grid stand controls that work, with their values in signals of their own section.
 */
import { createSignal, For, type JSX } from "solid-js"
import { Button, IconButton } from "./buttons/button"
import { Tabs } from "./buttons/tabs"
import { ask } from "./dialog/ask"
import { EasingEditor } from "./easing/easing-editor"
import { Checkbox } from "./fields/checkbox"
import { ColorField } from "./fields/colors/color-field"
import { NumberField } from "./fields/numbers/number-field"
import { Slider } from "./fields/numbers/slider"
import { TimecodeField } from "./fields/numbers/timecode-field"
import { Radios } from "./fields/radios"
import { SelectField } from "./fields/select-field"
import { SrcField } from "./fields/src-field"
import { TextBox } from "./fields/text/text-box"
import { TextField } from "./fields/text/text-field"
import { Icon, type IconName, Mark } from "./icon"
import { PATHS } from "./icons/drawings"
import { FONT_ICONS } from "./icons/glyphs"
import { openContextMenu } from "./menu/context-menu"
import { MenuBar } from "./menu/menu-bar"
import { Select } from "./menu/select"
import { Empty } from "./notices/empty"
import { Progress } from "./notices/progress"
import { Sash } from "./sash"
import { notify } from "./toast"

/**
 * In the order of the first four headings in `controls`: rest, hover, pressed, focused. Two words
 * in one entry hold two states at once, since a control under the pointer is hovered while it is
 * pressed. The empty entry is rest and ends up as no attribute at all.
 */
const STATES = ["", "hover", "hover active", "focus focus-visible"] as const
/**
 * For samples whose value is fixed: the handler is called and no signal takes the change.
 */
const NOTHING = () => {}

/** Every state of every control, side by side. */
export function controls() {
  // The six headings stand over the six cells that `States` fills. Where a control is wrapped in
  // `Forced`, the forced state goes to the wrapper and `disabled` has to be handed to the control
  // by itself.
  return (
    <main
      style={{
        padding: "20px 24px",
        display: "grid",
        gap: "10px",
        "align-content": "start",
        background: "var(--panel)",
      }}
    >
      <Row name="">
        <For each={["Rest", "Hover", "Pressed", "Focused", "Disabled", "On or wrong"]}>
          {(name) => <span style={{ color: "var(--text-quiet)" }}>{name}</span>}
        </For>
      </Row>
      <States name="Button">{(state) => <Button {...state}>Reset</Button>}</States>
      <States name="Primary">
        {(state) => (
          <Button kind="primary" {...state}>
            Export
          </Button>
        )}
      </States>
      <States name="Danger">
        {(state) => (
          <Button kind="danger" icon="trash" {...state}>
            Delete
          </Button>
        )}
      </States>
      <States name="Quiet">
        {(state) => (
          <Button kind="quiet" icon="folder" {...state}>
            Show
          </Button>
        )}
      </States>
      <States name="Icon" last={<IconButton icon="magnet" label="Snapping" pressed />}>
        {(state) => <IconButton icon="magnet" label="Snapping" {...state} />}
      </States>
      <States name="Select">
        {(state) => (
          <Forced {...state}>
            {() => (
              <Select
                value="a"
                options={[{ value: "a", label: "Normal" }]}
                onChange={NOTHING}
                disabled={state.disabled}
              />
            )}
          </Forced>
        )}
      </States>
      <States name="Text" last={<TextBox value="12 pixels" wrong />}>
        {(state) => <Forced {...state}>{() => <TextBox value="Interview" disabled={state.disabled} />}</Forced>}
      </States>
      <States
        name="Checkbox"
        last={
          <Checkbox checked onChange={NOTHING}>
            Loop
          </Checkbox>
        }
      >
        {(state) => (
          <Forced {...state}>
            {() => (
              <Checkbox checked={false} onChange={NOTHING} disabled={state.disabled}>
                Loop
              </Checkbox>
            )}
          </Forced>
        )}
      </States>
      <States name="Radios">
        {(state) => (
          <Forced {...state}>
            {() => (
              <Radios
                label="When"
                value="now"
                options={[
                  { value: "now", label: "Now" },
                  { value: "later", label: "Later" },
                ]}
                onChange={NOTHING}
              />
            )}
          </Forced>
        )}
      </States>
      <States name="Slider">
        {(state) => (
          <Forced {...state}>
            {() => <Slider label="Volume" min={0} max={1} value={0.6} disabled={state.disabled} />}
          </Forced>
        )}
      </States>
      <States name="Time">
        {(state) => (
          <Forced {...state}>
            {() => <TimecodeField label="Time" time={75.4} fps={25} format="timecode" onSeek={NOTHING} />}
          </Forced>
        )}
      </States>
      <div style={{ display: "flex", gap: "32px", "margin-top": "16px" }}>
        <Properties />
        <Places />
      </div>
    </main>
  )
}

/**
 * At most one of the two is set: `States` gives either a forced state or `disabled`, and at rest
 * neither has a value.
 */
type State = { "data-forced"?: string; disabled?: boolean }

/**
 * The children have to be six elements, one for each column after the name. A seventh would wrap
 * into the next line under the names. All rows share the fixed widths, 72 + 6 * 108 and six gaps
 * of 12, so the columns line up from row to row though each row is a grid of its own.
 */
function Row(props: { name: string; children: JSX.Element }) {
  return (
    <div
      style={{
        display: "grid",
        "grid-template-columns": "72px repeat(6, 108px)",
        "align-items": "center",
        gap: "12px",
      }}
    >
      <span style={{ color: "var(--text-quiet)" }}>{props.name}</span>
      {props.children}
    </div>
  )
}

/**
 * `children` is a function because each cell needs a control of its own: it is called once for
 * each of the four entries of `STATES` and once more for the disabled cell. The last cell is a
 * finished element from the caller; its span is there even when `last` is absent.
 */
function States(props: { name: string; last?: JSX.Element; children: (state: State) => JSX.Element }) {
  return (
    <Row name={props.name}>
      <For each={STATES}>{(state) => <span>{props.children({ "data-forced": state || undefined })}</span>}</For>
      <span>{props.children({ disabled: true })}</span>
      <span>{props.last}</span>
    </Row>
  )
}

/** Puts the state on the control itself, which takes no attributes. */
function Forced(props: State & { children: () => JSX.Element }) {
  // Marks the buttons and inputs under the holder. At rest and in the disabled cell there is no
  // state, so the loop gets an empty list and nothing is touched.
  const mark = (holder: HTMLElement) => {
    const state = props["data-forced"]
    for (const element of state ? holder.querySelectorAll<HTMLElement>("button, input") : []) {
      element.dataset.forced = state
      // The nearest label, or span with an input directly in it, is marked too. The holder is a
      // span itself and would match around a bare input, so it is left out. A frame doesn't have
      // the focus, something in it does: "focus focus-visible" becomes "focus-within", while
      // "hover active" stays as it is.
      const frame = element.closest<HTMLElement>("label, span:has(> input)")
      if (frame && frame !== holder) frame.dataset.forced = state!.replace(/focus.*/, "focus-within")
    }
  }
  // The ref can run before the children are in the span, and then `mark` would find no elements.
  // The microtask waits until the drawing under way is done.
  return (
    <span ref={(holder) => queueMicrotask(() => mark(holder))} style={{ display: "grid" }}>
      {props.children()}
    </span>
  )
}

/** The controls of Properties, at work. */
function Properties() {
  // `undefined` stands for nothing written. Name and Blend start that way, so they are seen with
  // their placeholder and fallback, while the others start with a value.
  const [x, setX] = createSignal<number | undefined>(120.5)
  const [name, setName] = createSignal<string | undefined>()
  const [color, setColor] = createSignal<string | undefined>("#e5ae4a")
  const [blend, setBlend] = createSignal<string | undefined>()
  const [src, setSrc] = createSignal<string | undefined>("footage/day one/A001_C003.mov")
  const [easing, setEasing] = createSignal<string | undefined>("easeInOut")
  const [hasKey, setHasKey] = createSignal(true)
  // Builds a new object from the signal on each call, so a field that reads `key()` follows the
  // toggle. It goes between "key" and "track"; the third state, "none", is shown by Opacity, where
  // the toggle does nothing.
  const key = () => ({ state: hasKey() ? ("key" as const) : ("track" as const), toggle: () => setHasKey(!hasKey()) })
  return (
    <section style={{ width: "280px", display: "grid", gap: "6px", "align-content": "start" }}>
      <NumberField label="X" value={x()} onChange={setX} placeholder="0" unit="px" keyCtl={key()} />
      <NumberField
        label="Opacity"
        value={undefined}
        onChange={NOTHING}
        placeholder="1"
        keyCtl={{ state: "none", toggle: NOTHING }}
      />
      <TextField label="Name" value={name()} placeholder="Title" onChange={setName} />
      <ColorField label="Fill" value={color()} onChange={setColor} keyCtl={{ state: "track", toggle: NOTHING }} />
      <SelectField
        label="Blend"
        value={blend()}
        fallback="sourceOver"
        options={[
          { value: "sourceOver", label: "Normal" },
          { value: "multiply", label: "Multiply" },
          { value: "screen", label: "Screen" },
        ]}
        onChange={setBlend}
      />
      <SrcField
        label="Src"
        tag="video"
        value={src()}
        files={["A001_C003.mov", "A001_C004.mov"].map((file) => ({ path: `footage/day one/${file}`, kind: "video" }))}
        onChange={setSrc}
      />
      <EasingEditor value={easing()} onChange={setEasing} />
    </section>
  )
}

/**
 * The label serves as the id as well, so the first value of `tab` in `Places` has to be one of
 * these names, or no tab would be chosen.
 */
const TABS = ["Project", "Effects", "Markers"].map((label) => ({ id: label, label }))

function Places() {
  const [tab, setTab] = createSignal("Project")
  // The box beside the sash takes its width from here, and the sash reports a new one through
  // `onResize`. The start of 150 is the same number that `onReset` goes back to, and lies within
  // the sash's limits of 100 and 260.
  const [width, setWidth] = createSignal(150)
  const askAway = async () => {
    // Waits until the question is answered, so something has to show it, as `ConfirmHost` does.
    // Only the confirming button gives true. Cancel, Escape, a press beside the dialog or another
    // question give false.
    const isSure = await ask({
      title: "Move 2 files to the trash?",
      body: "They are used in 3 clips, which stay and show an empty frame.",
      list: ["/home/dana/footage/day one/interview/A001_C003.mov", "/home/dana/footage/A001_C004.mov"],
      confirm: "Move to Trash",
      danger: true,
    })
    // No file is touched: either answer leads only to a message, one of each kind.
    notify(isSure ? "2 files are in the trash" : "Nothing was moved", isSure ? "info" : "error")
  }
  return (
    <section style={{ width: "360px", display: "grid", gap: "12px", "align-content": "start" }}>
      <MenuBar menus={["File", "Edit", "Clip"].map((name) => ({ name, entries: menu }))} />
      <Tabs label="Panels" tabs={TABS} chosen={tab()} onChoose={setTab} />
      <div style={{ display: "flex", height: "150px", background: "var(--ground)" }}>
        <div style={{ width: `${width()}px` }}>
          <Empty icon="marker" title="No markers">
            Press M to mark this moment.
          </Empty>
        </div>
        <Sash
          axis="x"
          label="Width"
          size={width()}
          min={100}
          max={260}
          onResize={setWidth}
          onReset={() => setWidth(150)}
        />
        <div style={{ flex: 1, background: "var(--well)" }} />
      </div>
      <Progress label="Export" value={0.4} />
      <Progress label="Reading" />
      <div style={{ display: "flex", gap: "8px" }}>
        <Button onClick={(event) => openContextMenu(event, menu())}>Menu</Button>
        <Button onClick={askAway}>Ask</Button>
        <Button onClick={() => notify("Saved as “Rough cut 3”")}>Tell</Button>
        <Button onClick={() => notify("The disk is full: free some space and export again.", "error")}>Warn</Button>
        <IconButton icon="undo" label="Undo Move element" keys="Ctrl+Z" />
      </div>
    </section>
  )
}

/**
 * Each call makes a signal of its own. The Menu button calls this with each click, so its menu
 * comes with Snapping ticked again, whatever was picked the time before. The menu bar gets the
 * function itself instead of a list.
 */
function menu() {
  const [hasSnapping, setHasSnapping] = createSignal(true)
  const snapping = {
    label: "Snapping",
    hint: "S",
    keepOpen: true,
    run: () => setHasSnapping(!hasSnapping()),
    // A getter, so that the signal is read when the entry is drawn and an open menu can follow the
    // toggle. A plain value would stay at true, which matters here because the entry keeps the
    // menu open.
    get checked() {
      return hasSnapping()
    },
  }
  // One entry of each kind: one that runs, a disabled one, a line between, one with a tick, and a
  // menu within a menu, two levels deep.
  return [
    { label: "Undo Move element", hint: "Ctrl+Z", run: () => notify("Undone") },
    { label: "Redo", hint: "Ctrl+Shift+Z", disabled: true },
    { separator: true as const },
    snapping,
    { label: "Trim", items: [{ label: "Ripple" }, { label: "Roll", items: [{ label: "To Playhead" }] }] },
  ]
}

/** All icons with their names. */
export function icons() {
  // Drawn icons come first, then those of the font. `Object.keys` gives plain strings, hence the
  // cast. A name found in both would be listed twice.
  const names = [...Object.keys(PATHS), ...Object.keys(FONT_ICONS)] as IconName[]
  return (
    <ul style={{ display: "grid", "grid-template-columns": "repeat(auto-fill, 112px)", gap: "8px", padding: "16px" }}>
      <For each={names}>
        {(name) => (
          <li style={{ display: "flex", gap: "8px" }}>
            <Icon name={name} />
            <small style={{ color: "var(--text-quiet)" }}>{name}</small>
          </li>
        )}
      </For>
      <li>
        <Mark size={32} />
      </li>
    </ul>
  )
}
