// A marker is an element of its scene, so whatever is done to one is a step of history.

import { type Accessor, createMemo, createSignal } from "solid-js"
import { type Marker, sceneMarkers } from "../../../../runtime/timing/markers"
import { counted } from "../../../../shared/numbers"
import type { Props, RemoveEdit, SetEdit } from "../../../../shared/source/edits"
import { writtenFrame } from "../../../../shared/time"
import { isFromLoop, markersAt, nextMarker, previousMarker } from "../../lanes/markers/markers"
import type { EditorProject } from "../../project/editor-project"
import type { SourceEdits } from "../../project/edits/source-edits"
import type { Picture } from "../../project/picture/picture"
import { notify } from "../../ui/toast"

/** The address of the marker that is being edited. */
export const [editingMarker, setEditingMarker] = createSignal<string | null>(null)

/** The markers of the scene on show; another list only when one of them changes. */
export function liveMarkers(picture: Picture): Accessor<Marker[]> {
  // A new list is built on each run, so lists are compared by their text. While it stays the same,
  // the old list is kept and its readers don't run again. Call this under a Solid owner, so that
  // the memo is disposed of with it.
  const read = createMemo(
    () => {
      const markers = markersOf(picture)
      return { markers, text: JSON.stringify(markers) }
    },
    undefined,
    { equals: (a, b) => a.text === b.text },
  )
  return () => read().markers
}

function markersOf(picture: Picture): Marker[] {
  // The value is dropped; it is read so that a memo or effect around this runs again when the
  // content changes.
  picture.content()
  return sceneMarkers(picture.scene())
}

/**
 * The time is the playhead's unless the caller gives another, as clearHere() does.
 */
const markersHere = ({ playhead, picture }: EditorProject, time = playhead.time()) =>
  markersAt(markersOf(picture), time, picture.fps())

export const hasMarkers = ({ picture }: EditorProject) => markersOf(picture).length > 0
export const hasMarkerHere = (project: EditorProject) => markersHere(project).length > 0

/**
 * Takes undefined as well, so that the jumps below need no check when there is no marker to go to.
 */
export function goToMarker({ playback, timeline }: EditorProject, marker: Marker | undefined): void {
  if (!marker) return
  // Moves the playhead, then brings the same time into sight in the timeline.
  playback.setTime(marker.time)
  timeline.reveal(marker.time)
}

export const goToNext = (project: EditorProject) =>
  goToMarker(project, nextMarker(markersOf(project.picture), project.playhead.time(), project.picture.fps()))

export const goToPrevious = (project: EditorProject) =>
  goToMarker(project, previousMarker(markersOf(project.picture), project.playhead.time(), project.picture.fps()))

export async function addMarker({ picture, playhead, edits }: EditorProject): Promise<void> {
  // The marker is inserted into the open scene, which needs an address in the source for that.
  const parent = picture.scene()?.source
  if (!parent) {
    notify("Nothing to mark. Open a scene first.", "error")
    return
  }
  // The time is written as that of a frame at the picture's rate, not as the raw position of the
  // playhead.
  const time = writtenFrame(playhead.time(), picture.fps())
  await edits.write([{ kind: "insert", parent, tag: "marker", props: { time } }], undefined, "Add Marker")
}

/**
 * Gives all the markers the same props in a single write, under the label the caller chooses.
 */
export async function setMarkers(
  edits: SourceEdits,
  markers: readonly Marker[],
  props: Props,
  label: string,
): Promise<void> {
  // A marker without a source has nothing in the code to change and is left out. `keyed` is passed
  // on as the marker has it.
  const changes = markers.flatMap(({ source, keyed }): SetEdit[] => {
    return source === undefined ? [] : [{ kind: "set", source, props, keyed }]
  })
  await edits.write(changes, undefined, label)
}

/**
 * One write for all of them, so that clearing a scene is one step and not one for each marker.
 */
export async function deleteMarkers(edits: SourceEdits, markers: readonly Marker[]): Promise<void> {
  const removals = markers.flatMap(({ source }): RemoveEdit[] =>
    source === undefined ? [] : [{ kind: "remove", source }],
  )
  await edits.write(removals, undefined, `Delete ${counted(markers.length, "marker")}`)
}

/**
 * Works on the time it is given, which need not be where the playhead is.
 */
export const clearHere = (project: EditorProject, time: number) =>
  deleteMarkers(project.edits, markersHere(project, time))
export const clearAll = ({ edits, picture }: EditorProject) => deleteMarkers(edits, markersOf(picture))

/** Opens a marker to be edited. */
export function openMarker(picture: Picture, marker: Marker | undefined): void {
  // Covers both no marker at all and one that has no place in the source.
  if (marker?.source === undefined) return
  // Told apart by looking at all the scene's markers. editingMarker keeps its value here, so
  // nothing opens.
  if (isFromLoop(markersOf(picture), marker)) {
    notify("This marker comes from a loop. Edit the loop in the code, or unroll it first.", "error")
  } else setEditingMarker(marker.source)
}

/**
 * Where several markers lie at the playhead, the first is opened.
 */
export const editHere = (project: EditorProject) => openMarker(project.picture, markersHere(project)[0])
