/*
 * Shows the form for the marker whose address is in editingMarker, and closes by setting that
 * address to null. Each address gets a fresh form, which copies the marker into a draft of texts;
 * typing changes only the draft. Nothing reaches the project until save has read the draft, and a
 * draft that can't be read keeps the form open with its error. Done, Previous and Next all go
 * through save, while Cancel and Delete leave the draft behind.
 */
import { createSignal, createUniqueId, For, type JSX, onMount, Show } from "solid-js"
import { MARKER_COLORS, type Marker, markerColor } from "../../../../runtime/timing/markers"
import {
  deleteMarkers,
  editingMarker,
  goToMarker,
  liveMarkers,
  openMarker,
  setEditingMarker,
  setMarkers,
} from "../../actions/markers/edit-markers"
import { displayName } from "../../elements/names"
import { draftOf, draftProps, type MarkerDraft } from "../../lanes/markers/marker-draft"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import { Button } from "../../ui/buttons/button"
import { Dialog } from "../../ui/dialog/dialog"
import { Checkbox } from "../../ui/fields/checkbox"
import { TextArea } from "../../ui/fields/text/text-area"
import { TextBox } from "../../ui/fields/text/text-box"
import styles from "./marker-dialog.module.css"

/** Stands once in the project's page, and shows while a marker is being edited. */
export function MarkerDialog(props: { project: EditorProject }) {
  const markers = liveMarkers(props.project.picture)
  /** Once it is gone there is nothing left to edit. */
  const address = () => {
    const source = editingMarker()
    // Returns the address and not the marker: a string stays equal when the marker's fields
    // change, so the keyed Show keeps the form and what is typed in it. The check also means that
    // the find below has a marker to return.
    return source !== null && markers().some((marker) => marker.source === source) ? source : undefined
  }
  return (
    <Show when={address()} keyed>
      {(source) => (
        <MarkerForm
          project={props.project}
          markers={markers()}
          marker={markers().find((marker) => marker.source === source)!}
        />
      )}
    </Show>
  )
}

/**
 * Written as text because the draft holds what the field shows, not seconds.
 */
const ONE_SECOND = "00:00:01:00"

function MarkerForm(props: { project: EditorProject; markers: readonly Marker[]; marker: Marker }) {
  // The marker is taken as it was when the form opened. The list of markers is still read through
  // props, so the neighbours follow later changes.
  const { project, marker } = props
  const fps = project.picture.fps()
  // Kept unchanged beside the draft: save passes it to draftProps along with the edited one, and
  // the title and the marker's own colour are taken from it.
  const opened = draftOf(marker, fps)
  const [draft, setDraft] = createSignal(opened)
  // Kept apart from the draft's duration, so that unticking the box doesn't lose the text: ticking
  // it again brings the same duration back.
  const [isRange, setIsRange] = createSignal(marker.duration > 0)
  const [error, setError] = createSignal<string>()
  const errorId = createUniqueId()
  const change = (part: Partial<MarkerDraft>) => setDraft({ ...draft(), ...part })
  // Past either end of the list the index finds nothing, and the undefined result disables
  // Previous or Next. For the first marker, step -1 looks up index -1.
  const beside = (step: 1 | -1) => {
    const at = props.markers.findIndex(({ source }) => source === marker.source)
    return props.markers[at + step]
  }
  const close = () => setEditingMarker(null)

  /** Writes what was changed; false while something can't be read. */
  function save(): boolean {
    // With the box unticked an empty duration is read, whatever text the draft still holds.
    const read = draftProps({ ...draft(), duration: isRange() ? draft().duration : "" }, fps, opened)
    if ("error" in read) {
      setError(read.error)
      return false
    }
    // Without a changed property no edit is sent, so stepping through markers just to read them
    // leaves no "Edit Marker" behind.
    if (Object.keys(read.props).length > 0) void setMarkers(project.edits, [marker], read.props, "Edit Marker")
    return true
  }

  function go(step: 1 | -1): void {
    // Looked up before saving, because a saved change of time could alter which marker stands
    // beside this one.
    const next = beside(step)
    if (!save()) return
    goToMarker(project, next)
    openMarker(project.picture, next)
  }

  // The submit closes the dialog only when save returns true. A failed save leaves the draft as it
  // was typed, with the message under the fields.
  return (
    <Dialog
      title={`Edit Marker @ ${opened.time}`}
      width={460}
      closesOnPressBeside
      onClose={close}
      onSubmit={() => save() && close()}
    >
      <div class={styles.form}>
        <div class={styles.fields}>
          <p>Scene: {sceneName(project.picture)}</p>
          <Row label="Name">
            <NameBox value={draft().name} onInput={(name) => change({ name })} />
          </Row>
          <Row label="Time">
            <TextBox
              label="Time"
              class={styles.time}
              value={draft().time}
              onInput={({ currentTarget }) => change({ time: currentTarget.value })}
            />
          </Row>
          <div class={styles.row}>
            <span data-tip="Range marker">
              <Checkbox
                checked={isRange()}
                onChange={(isChecked) => {
                  setIsRange(isChecked)
                  // Fills in a second only where there is no text yet, so a duration typed earlier
                  // survives unticking and ticking.
                  if (isChecked && !draft().duration) change({ duration: ONE_SECOND })
                }}
              >
                Duration
              </Checkbox>
            </span>
            <TextBox
              label="Duration"
              class={styles.time}
              disabled={!isRange()}
              value={isRange() ? draft().duration : ""}
              onInput={({ currentTarget }) => change({ duration: currentTarget.value })}
            />
          </div>
          <Row label="Notes">
            <TextArea label="Notes" rows={5} value={draft().comment} onChange={(comment) => change({ comment })} />
          </Row>
          <Colors own={opened.color} picked={draft().color} onPick={(color) => change({ color })} />
          <Show when={error()}>
            <p id={errorId} class={styles.error} role="alert">
              {error()}
            </p>
          </Show>
        </div>
        <div class={styles.actions}>
          <Button type="submit" kind="primary">
            Done
          </Button>
          <Button onClick={close}>Cancel</Button>
          <hr />
          <Button disabled={!beside(-1)} onClick={() => go(-1)}>
            Previous
          </Button>
          <Button disabled={!beside(1)} onClick={() => go(1)}>
            Next
          </Button>
          <Button
            onClick={() => {
              // Closes first, so that the form is not left open on a marker that is being removed.
              close()
              void deleteMarkers(project.edits, [marker])
            }}
          >
            Delete
          </Button>
        </div>
      </div>
    </Dialog>
  )
}

function sceneName(picture: Picture): string {
  const shown = picture.scene()
  return shown ? displayName(shown) : ""
}

function Row(props: { label: string; children: JSX.Element }) {
  return (
    <div class={styles.row}>
      <span>{props.label}</span>
      {props.children}
    </div>
  )
}

/** What people come to change first. */
function NameBox(props: { value: string; onInput: (name: string) => void }) {
  // Assigned through ref while the box is created, hence the "!". Selecting waits for a microtask
  // so that the rest of the mounting comes first; typing then replaces the whole name.
  let field!: HTMLInputElement
  onMount(() => queueMicrotask(() => field.select()))
  return (
    <TextBox
      ref={field}
      label="Name"
      autofocus
      value={props.value}
      onInput={({ currentTarget }) => props.onInput(currentTarget.value)}
    />
  )
}

/** The colours with a name, and the marker's own when it has none. */
function Colors(props: { own: string; picked: string; onPick: (color: string) => void }) {
  // The radio buttons need one shared name for the browser to treat them as a single choice, and a
  // unique one so as not to join another group on the page.
  const group = createUniqueId()
  // The set drops the marker's own colour if it is among the named ones; a colour such as
  // "#123456" is added at the end. It comes from the opened draft, so it can still be picked again
  // after another was tried.
  const names = [...new Set([...MARKER_COLORS.keys(), props.own])]
  return (
    <div class={styles.row}>
      <span>Color</span>
      <div class={styles.colors} role="radiogroup" aria-label="Color">
        <For each={names}>
          {(name) => (
            <input
              type="radio"
              name={group}
              aria-label={name}
              data-tip={name}
              checked={props.picked === name}
              style={{ color: markerColor(name) }}
              onChange={() => props.onPick(name)}
            />
          )}
        </For>
      </div>
    </div>
  )
}
