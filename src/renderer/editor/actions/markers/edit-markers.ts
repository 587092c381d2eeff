// A marker is an element of its scene, so whatever is done to one is a step of history.

import { type Accessor, createMemo, createSignal } from "solid-js"
import { type Marker, sceneMarkers } from "../../../../runtime/timing/markers"
import type { Props, RemoveEdit, SetEdit } from "../../../../shared/source/edits"
import { writtenFrame } from "../../../../shared/time"
import { counted } from "../../elements/counted"
import { isFromLoop, markersAt, nextMarker, previousMarker } from "../../lanes/markers/markers"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import { notify } from "../../ui/toast"

/** The address of the marker that is being edited. */
export const [editingMarker, setEditingMarker] = createSignal<string | null>(null)

/** The markers of the scene on show; another list only when one of them changes. */
export function liveMarkers(picture: Picture): Accessor<Marker[]> {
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
  picture.content()
  return sceneMarkers(picture.scene())
}

const markersHere = (project: EditorProject, time = project.playhead.time()) =>
  markersAt(markersOf(project.picture), time, project.picture.fps())

export const hasMarkers = (project: EditorProject) => markersOf(project.picture).length > 0
export const hasMarkerHere = (project: EditorProject) => markersHere(project).length > 0

export function goToMarker({ playback, timeline }: EditorProject, marker: Marker | undefined): void {
  if (!marker) return
  playback.setTime(marker.time)
  timeline.reveal(marker.time)
}

export const goToNext = (project: EditorProject) =>
  goToMarker(project, nextMarker(markersOf(project.picture), project.playhead.time(), project.picture.fps()))

export const goToPrevious = (project: EditorProject) =>
  goToMarker(project, previousMarker(markersOf(project.picture), project.playhead.time(), project.picture.fps()))

export async function addMarker(project: EditorProject): Promise<void> {
  const parent = project.picture.scene()?.source
  if (!parent) {
    notify("Nothing to mark. Open a scene first.", "error")
    return
  }
  const time = writtenFrame(project.playhead.time(), project.picture.fps())
  await project.edits.write([{ kind: "insert", parent, tag: "marker", props: { time } }], undefined, "Add Marker")
}

export async function setMarkers(
  project: EditorProject,
  markers: readonly Marker[],
  props: Props,
  label: string,
): Promise<void> {
  const edits = markers.flatMap(({ source, keyed }): SetEdit[] => {
    return source === undefined ? [] : [{ kind: "set", source, props, keyed }]
  })
  await project.edits.write(edits, undefined, label)
}

export async function deleteMarkers(project: EditorProject, markers: readonly Marker[]): Promise<void> {
  const edits = markers.flatMap(({ source }): RemoveEdit[] =>
    source === undefined ? [] : [{ kind: "remove", source }],
  )
  await project.edits.write(edits, undefined, `Delete ${counted(markers.length, "marker")}`)
}

export const clearHere = (project: EditorProject, time: number) => deleteMarkers(project, markersHere(project, time))
export const clearAll = (project: EditorProject) => deleteMarkers(project, markersOf(project.picture))

/** Opens a marker to be edited. */
export function openMarker(picture: Picture, marker: Marker | undefined): void {
  if (marker?.source === undefined) return
  if (isFromLoop(markersOf(picture), marker)) {
    notify("This marker comes from a loop. Edit the loop in the code, or unroll it first.", "error")
  } else setEditingMarker(marker.source)
}

export const editHere = (project: EditorProject) => openMarker(project.picture, markersHere(project)[0])
