/*
 * Opens a popup at a point in which a project's plan is edited, or only the date of one video.
 * Stage and labels are saved on the click, while a typed date or time first goes into the chosen
 * signal and is saved after a pause, on Enter, on leaving the field, or on closing. All date
 * changes end in saveWhen, which sends day and time together. The panel also places itself within
 * the window, closes on a press outside, and gives the focus back.
 */
import { createSignal, Index, onCleanup, onMount, Show } from "solid-js"
import { Portal } from "solid-js/web"
import type { Label } from "../../../../shared/plan/labels"
import type { Stage } from "../../../../shared/plan/plan"
import { addDays, planDay, planTime, validPublishAt } from "../../../../shared/plan/publish-date"
import { Button, IconButton } from "../../ui/buttons/button"
import { takeEscape } from "../../ui/escape"
import { TextBox } from "../../ui/fields/text/text-box"
import { placePopup } from "../../ui/menu/place-popup"
import { Select } from "../../ui/menu/select"
import { topLayer } from "../../ui/top-layer"
import { entryName, type Video } from "../calendar/by-day"
import type { ProjectRow } from "../projects"
import { labelHue } from "./chips"
import { today } from "./days"
import styles from "./plan-editor.module.css"
import { publishAtFrom } from "./publish-at"
import { moveDate, savePlan, toggleLabel } from "./save-plan"
import { STAGE_OPTIONS } from "./stages"

/** A date field tells of each year on the way: who types 2027 passes through 2, 20 and 202. */
const PAUSE_MS = 600

interface PlanEditorProps {
  project: ProjectRow
  /** Only this video's date, which is another one than the project's. */
  video?: Video
  labels: readonly Label[]
  /** The point at which it opens. */
  x: number
  y: number
  onClose: () => void
  onEditLabels: () => void
}

/** One project's stage, publish date and labels, or the date of one of its videos. Each change is saved at once. */
export function PlanEditor(props: PlanEditorProps) {
  return (
    <Portal mount={topLayer()}>
      <Panel {...props} />
    </Portal>
  )
}

function Panel(props: PlanEditorProps) {
  const plan = () => props.project.plan
  const name = () => entryName({ ...props.project, video: props.video })
  // For a video its own date alone counts; one without a date doesn't fall back to the project's.
  const publishAt = () => (props.video ?? plan())?.publishAt
  const day = () => planDay(publishAt()) ?? ""
  const time = () => planTime(publishAt()) ?? ""
  const save = (patch: Parameters<typeof savePlan>[1]) => savePlan(props.project.id, patch)

  /** What was set here last. The project says so only when it is read anew, and people type on meanwhile. */
  const [chosen, setChosen] = createSignal<{ day: string; time: string }>()
  // Each change is merged into this. Typing a day and then 18:00 within the pause thus gives a
  // single save with both, though the project still holds the old date.
  const when = () => chosen() ?? { day: day(), time: time() }
  // Set exactly while a typed change waits to be saved; savePending relies on that.
  let pause: ReturnType<typeof setTimeout> | undefined

  // For the buttons, which need no pause. "Tomorrow" changes the day alone, so a time that was set
  // stays.
  function choose(next: { day?: string; time?: string }): void {
    setChosen({ ...when(), ...next })
    void saveWhen()
  }

  // The timer is stopped before the check, so an entry that has become incomplete also holds back
  // the save begun by the keystroke before it. An emptied field passes the check, and an empty day
  // removes the date.
  function type({ validity }: HTMLInputElement, next: { day?: string; time?: string }): void {
    clearTimeout(pause)
    pause = undefined
    if (validity.badInput || (next.day && !validPublishAt(next.day))) return
    setChosen({ ...when(), ...next })
    pause = setTimeout(saveWhen, PAUSE_MS)
  }

  async function saveWhen(): Promise<void> {
    // Cleared here too, since a blur, Enter or a button can come before the timer, which would
    // then save a second time.
    clearTimeout(pause)
    pause = undefined
    const { day, time } = when()
    // Without a day the date is removed, whatever the time says. Without a scene the move is for
    // the project itself.
    const isSaved = await moveDate(props.project.id, day ? publishAtFrom(day, time) : null, props.video?.scene)
    // After a refusal the project's own values count again, so the next change doesn't build on a
    // date that was turned down.
    if (!isSaved) setChosen(undefined)
  }

  // Leaving a field without having typed saves nothing.
  const savePending = () => pause !== undefined && void saveWhen()

  const fieldEnds = {
    onBlur: savePending,
    "on:keydown": ({ key }: KeyboardEvent) => key === "Enter" && savePending(),
  }

  const [place, setPlace] = createSignal({ x: props.x, y: props.y })
  // Read before the panel takes the focus, or there would be nothing to return to.
  const before = document.activeElement
  let panel!: HTMLDivElement

  onMount(() => {
    // Shown first, because a closed popover has no size to measure and can't take the focus.
    panel.showPopover()
    const { width, height } = panel.getBoundingClientRect()
    setPlace(placePopup({ width, height }, props, { width: innerWidth, height: innerHeight }))
    panel.querySelector("button")!.focus()
    // Listens in the capture phase, so a press counts even if its target stops it from bubbling.
    // The panel is a popover itself, so presses within it are let through as well.
    const press = ({ target }: Event) => {
      // The lists of its own fields open in a layer of theirs.
      if (!(target instanceof Element && target.closest("[popover]"))) props.onClose()
    }
    addEventListener("pointerdown", press, { capture: true })
    onCleanup(() => removeEventListener("pointerdown", press, { capture: true }))
    onCleanup(takeEscape(() => props.onClose()))
  })

  // Closing saves what was typed within the last moments. The focus goes back only if it was in
  // the panel or nowhere; a press on another field keeps it there.
  onCleanup(() => {
    savePending()
    const now = document.activeElement
    const isLost = !now || now === document.body || panel.contains(now)
    if (isLost && before instanceof HTMLElement && before.isConnected) before.focus()
  })

  return (
    <div
      ref={panel}
      popover="manual"
      role="dialog"
      aria-label={`Plan for ${name()}`}
      class={styles.editor}
      style={{ left: `${place().x}px`, top: `${place().y}px` }}
      on:keydown={(event) => {
        // Keys typed here don't reach listeners further up. That includes handlers that Solid
        // delegates to the document, which is why the fields use "on:keydown" as well.
        event.stopPropagation()
        if (event.key === "Escape") props.onClose()
      }}
    >
      <h2 data-tip={name()}>{name()}</h2>
      <Show when={!props.video}>
        <span>Stage</span>
        <Select<Stage | "">
          title="Stage"
          value={plan()?.stage ?? ""}
          options={[{ value: "", label: "No stage" }, ...STAGE_OPTIONS]}
          onChange={(stage) => void save({ stage: stage || null })}
        />
      </Show>
      <span>Publish</span>
      <div class={styles.when}>
        <TextBox
          type="date"
          label="Publish date"
          min="1900-01-01"
          max="9999-12-31"
          value={day()}
          onInput={({ currentTarget }) => type(currentTarget, { day: currentTarget.value })}
          {...fieldEnds}
        />
        <TextBox
          type="time"
          label="Publish time (optional)"
          data-tip="Time (optional)"
          disabled={!when().day}
          value={time()}
          onInput={({ currentTarget }) => type(currentTarget, { time: currentTarget.value })}
          {...fieldEnds}
        />
        <IconButton
          icon="close"
          iconSize={14}
          label="Clear the date"
          disabled={!when().day}
          onClick={() => choose({ day: "", time: "" })}
        />
      </div>
      <div class={styles.soon}>
        <Button kind="quiet" onClick={() => choose({ day: today() })}>
          Today
        </Button>
        <Button kind="quiet" onClick={() => choose({ day: addDays(today(), 1) })}>
          Tomorrow
        </Button>
        <Button kind="quiet" onClick={() => choose({ day: addDays(today(), 7) })}>
          In a week
        </Button>
      </div>
      <Show when={!props.video}>
        <span>Labels</span>
        <div class={styles.labels}>
          <Index each={props.labels} fallback={<p>No labels yet.</p>}>
            {(label) => (
              <button
                type="button"
                style={labelHue(label().color)}
                aria-pressed={plan()?.labels?.includes(label().name) ?? false}
                onClick={() => void toggleLabel(props.project, label().name)}
              >
                {label().name}
              </button>
            )}
          </Index>
          <Button kind="quiet" onClick={props.onEditLabels}>
            <Show when={props.labels.length > 0} fallback="Add a label…">
              Edit…
            </Show>
          </Button>
        </div>
      </Show>
    </div>
  )
}
