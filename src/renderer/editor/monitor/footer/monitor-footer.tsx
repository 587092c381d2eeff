/*
 * Draws what stands under either monitor. Time, zoom, playing and looping come from the
 * `MonitorClock` it is given; safe margins, resolution, transport and hidden buttons are read from
 * `monitorView` and written with `setMonitorView`, under the name in `clock.which`. The button row
 * measures itself, lets `fitRow` and `keptOnRow` decide which buttons stay, and offers the others
 * in a menu. Buttons and menu entries run the same commands and are disabled by the same test.
 */
import { createMemo, createSignal, For, onCleanup, onMount, Show } from "solid-js"
import { commandOf, isEnabled, labelOf, run } from "../../commands/command"
import { keysOf } from "../../commands/keys/bindings"
import { programMax } from "../../layout/shell"
import { setTimeFormat, timeFormat } from "../../project/playback/preferences"
import { IconButton } from "../../ui/buttons/button"
import { oneStop } from "../../ui/buttons/one-stop"
import { TimecodeField } from "../../ui/fields/numbers/timecode-field"
import type { MenuEntry } from "../../ui/menu/entries"
import { MenuButton } from "../../ui/menu/menu-button"
import { Select } from "../../ui/menu/select"
import { formatTime, type TimeFormat } from "../../ui/times/time-format"
import { Scrub } from "../time-bar/scrub"
import { defaultHidden, monitorView, RESOLUTIONS, setMonitorView, withButton, ZOOMS } from "../view/monitor-view"
import { fitRow, keptOnRow, type RowButton, rowOf } from "./button-row"
import type { MonitorClock } from "./monitor-clock"
import styles from "./monitor-footer.module.css"

const FIT_OPTIONS = [{ value: "fit", label: "Fit" }, ...ZOOMS.map((zoom) => ({ value: zoom, label: `${zoom}%` }))]

const FORMATS: readonly { value: TimeFormat; label: string }[] = [
  { value: "standard", label: "MM:SS:CS" },
  { value: "timecode", label: "Timecode" },
  { value: "frames", label: "Frames" },
]

/** Under a monitor: its time, how it shows the picture, its time bar and its buttons. */
export function MonitorFooter(props: { clock: MonitorClock }) {
  // Taken out once, so the footer stays with the clock it was made with. Its values still update,
  // because they are functions called where they are shown.
  const { clock } = props
  const view = () => monitorView(clock.which)
  // Zooming with the wheel can end on a percentage that is not in the list. It gets an entry of
  // its own at the end, so that the select has one for its value.
  const zooms = () => {
    const zoom = clock.zoom()
    const isListed = FIT_OPTIONS.some(({ value }) => value === zoom)
    return isListed ? FIT_OPTIONS : [...FIT_OPTIONS, { value: zoom, label: `${zoom}%` }]
  }

  function settings(): MenuEntry[] {
    const flag = (label: string, isOn: () => boolean, set: (isOn: boolean) => void): MenuEntry => ({
      label,
      // A getter, so that the mark is read anew each time: the menu stays open after a click, and
      // a plain value would keep showing the old state.
      get checked() {
        return isOn()
      },
      keepOpen: true,
      run: () => set(!isOn()),
    })
    // The formats work as a choice of one: their setters ignore the flipped value and set their
    // own format, so a click on the checked one leaves it checked.
    return [
      ...FORMATS.map(({ value, label }) =>
        flag(
          label,
          () => timeFormat() === value,
          () => setTimeFormat(value),
        ),
      ),
      { separator: true },
      flag(
        "Safe Margins",
        () => view().safeMargins,
        (safeMargins) => setMonitorView(clock.which, { safeMargins }),
      ),
      flag(
        "Show Transport Controls",
        () => view().transport,
        (transport) => setMonitorView(clock.which, { transport }),
      ),
      flag(clock.loopLabel, clock.loop, clock.setLoop),
    ]
  }

  return (
    <footer class={styles.footer}>
      <div class={styles.top}>
        <TimecodeField
          class={styles.time}
          label="Timecode"
          tip="Click to type a time"
          time={clock.time()}
          fps={clock.fps()}
          format={clock.format()}
          onSeek={clock.setTime}
        />
        <Select
          class={styles.zoom}
          title="Select Zoom Level"
          value={clock.zoom()}
          options={zooms()}
          onChange={clock.setZoom}
        />
        <span class={styles.space} />
        <Select
          class={styles.resolution}
          title="Select Playback Resolution"
          value={String(view().res)}
          options={RESOLUTIONS}
          onChange={(res) => setMonitorView(clock.which, { res: Number(res) })}
        />
        <MenuButton class={styles.menu} icon="tool" title="Settings" items={settings} />
        <Show when={clock.which === "program"}>
          <IconButton
            class={styles.maximize}
            icon={programMax() ? "restore" : "maximize"}
            label={programMax() ? "Restore Program Monitor" : "Maximize Program Monitor"}
            keys={keysOf("view.maximizeProgram")}
            pressed={programMax()}
            onClick={() => run("view.maximizeProgram")}
          />
        </Show>
        <time class={styles.span} data-tip="Duration of the marked range">
          {formatTime(clock.span(), clock.format(), clock.fps())}
        </time>
      </div>
      <Scrub clock={clock} />
      <Show when={view().transport}>
        <ButtonRow clock={clock} />
      </Show>
    </footer>
  )
}

/**
 * Three steps decide where a button goes: commands that don't exist are dropped, then those people
 * have hidden, and what is left is fitted to the width.
 */
function ButtonRow(props: { clock: MonitorClock }) {
  const { clock } = props
  // Stands in until the first measurement, and is wide enough for the longest row: 14 buttons with
  // wide gaps need 470 pixels, and 46 are reserved.
  const [width, setWidth] = createSignal(800)
  let row!: HTMLDivElement
  // `row` is filled in by the `ref` below and can't be used before the mount.
  onMount(() => {
    const observer = new ResizeObserver(() => setWidth(row.offsetWidth))
    observer.observe(row)
    oneStop(row)
    onCleanup(() => observer.disconnect())
  })

  // Checked once, as the row is made. The `commandOf(command)!` further down, and in `RowIcon`,
  // rest on this filter.
  const all = rowOf(clock.which).filter(({ command }) => commandOf(command))
  const buttons = createMemo(() => {
    const { hidden } = monitorView(clock.which)
    // Hidden buttons go before the fitting, so they take no room and don't turn up in the overflow
    // menu either.
    const visible = all.filter(({ command }) => !hidden.includes(command))
    const fit = fitRow(visible.length, width())
    const kept = keptOnRow(
      visible.map(({ command }) => command),
      fit.shown,
    )
    const isKept = ({ command }: RowButton) => kept.has(command)
    // `shown` comes in from the fit as a number and is replaced here by the buttons themselves, so
    // it has to stand after the spread. Of 11 visible buttons in 300 pixels, 7 end up in `shown`
    // and 4 in `others`.
    return { ...fit, shown: visible.filter(isKept), others: visible.filter((button) => !isKept(button)) }
  })
  // A monitor with nothing to play disables every command of its row, whatever the command itself
  // says.
  const canRun = (command: string) => clock.ready() && isEnabled(commandOf(command)!)

  const others = (): MenuEntry[] =>
    buttons().others.map(({ command }) => ({
      label: labelOf(commandOf(command)!),
      hint: keysOf(command),
      disabled: !canRun(command),
      run: () => run(command),
    }))

  // Lists all the commands of the row, the hidden ones too, or there would be no way to bring one
  // back.
  function editor(): MenuEntry[] {
    const isShown = (command: string) => !monitorView(clock.which).hidden.includes(command)
    const set = (hidden: readonly string[]) => setMonitorView(clock.which, { hidden })
    return [
      ...all.map(
        ({ command }): MenuEntry => ({
          label: labelOf(commandOf(command)!),
          hint: keysOf(command),
          get checked() {
            return isShown(command)
          },
          keepOpen: true,
          // Reads the hidden list at the click, not when the menu is built: the menu stays open,
          // and a second click would otherwise undo the first. The last argument says whether the
          // button is to show, so `false` puts the command on the list and `true` takes it off.
          run: () => set(withButton(monitorView(clock.which).hidden, command, !isShown(command))),
        }),
      ),
      { separator: true },
      { label: "Reset", keepOpen: true, run: () => set(defaultHidden(clock.which)) },
    ]
  }

  return (
    <div
      ref={row}
      class={styles.row}
      role="toolbar"
      aria-label={`${clock.label} controls`}
      style={{ gap: `${buttons().gap}px` }}
    >
      <For each={buttons().shown}>{(button) => <RowIcon button={button} clock={clock} />}</For>
      <Show when={buttons().overflow}>
        <MenuButton class={styles.button} icon="more" title="More transport controls" items={others} />
      </Show>
      <MenuButton class={styles.edit} icon="plus" iconSize={13} title="Button Editor" items={editor} />
    </div>
  )
}

/**
 * One button of the row. The button objects are constants of the rows, so `For` keeps the same
 * icon through a change of width, and taking the props apart once loses nothing.
 */
function RowIcon(props: { button: RowButton; clock: MonitorClock }) {
  const { clock, button } = props
  const { command, icon, size = 18 } = button
  const row = commandOf(command)!
  const isPlay = command === "play.toggle"
  // For other buttons this stops at `isPlay`, so they keep their own icon and don't depend on the
  // clock's playing.
  const isPlaying = () => isPlay && clock.playing()
  return (
    <IconButton
      class={styles.button}
      icon={isPlaying() ? "pause" : icon}
      iconSize={size}
      fill={isPlay && !clock.playing()}
      label={isPlay ? (clock.playing() ? "Pause" : "Play") : labelOf(row)}
      keys={keysOf(command)}
      pressed={command === "play.loop" ? clock.loop() : undefined}
      disabled={!clock.ready() || !isEnabled(row)}
      onClick={() => run(command)}
    />
  )
}
