// A marker is an element of its scene, so whatever is done to one is a step of history.

import { type Accessor, createMemo, createSignal } from "solid-js"
import { type Marker, sceneMarkers } from "../../../../runtime/timing/markers"
import type { Props, RemoveEdit, SetEdit } from "../../../../shared/source/edits"
import { writtenFrame } from "../../../../shared/time"
import { counted } from "../../elements/counted"
import { isFromLoop, markersAt, nextMarker, previousMarker } from "../../lanes/markers/markers"
import type { EditorProject } from "../../project/editor-project"
import { notify } from "../../ui/toast"

/** The address of the marker that is being edited. */
export const [editingMarker, setEditingMarker] = createSignal<string | null>(null)

/** The markers of the scene on show; another list only when one of them changes. */
export function liveMarkers({ scene, content }: Pick<EditorProject, "scene" | "content">): Accessor<Marker[]> {
  const read = createMemo(
    () => {
      const markers = markersOf({ scene, content })
      return { markers, text: JSON.stringify(markers) }
    },
    undefined,
    { equals: (a, b) => a.text === b.text },
  )
  return () => read().markers
}

function markersOf({ scene, content }: Pick<EditorProject, "scene" | "content">): Marker[] {
  content()
  return sceneMarkers(scene())
}

const markersHere = (project: EditorProject, time = project.time()) =>
  markersAt(markersOf(project), time, project.fps())

export const hasMarkers = (project: EditorProject) => markersOf(project).length > 0
export const hasMarkerHere = (project: EditorProject) => markersHere(project).length > 0

export function goToMarker({ setTime, reveal }: EditorProject, marker: Marker | undefined): void {
  if (!marker) return
  setTime(marker.time)
  reveal(marker.time)
}

export const goToNext = (project: EditorProject) =>
  goToMarker(project, nextMarker(markersOf(project), project.time(), project.fps()))

export const goToPrevious = (project: EditorProject) =>
  goToMarker(project, previousMarker(markersOf(project), project.time(), project.fps()))

export async function addMarker(project: EditorProject): Promise<void> {
  const parent = project.scene()?.source
  if (!parent) {
    notify("Nothing to mark. Open a scene first.", "error")
    return
  }
  const time = writtenFrame(project.time(), project.fps())
  await project.edit([{ kind: "insert", parent, tag: "marker", props: { time } }], undefined, "Add Marker")
}

export async function setMarkers(
  { edit }: EditorProject,
  markers: readonly Marker[],
  props: Props,
  label: string,
): Promise<void> {
  const edits = markers.flatMap(({ source, keyed }): SetEdit[] => {
    return source === undefined ? [] : [{ kind: "set", source, props, keyed }]
  })
  await edit(edits, undefined, label)
}

export async function deleteMarkers({ edit }: EditorProject, markers: readonly Marker[]): Promise<void> {
  const edits = markers.flatMap(({ source }): RemoveEdit[] =>
    source === undefined ? [] : [{ kind: "remove", source }],
  )
  await edit(edits, undefined, `Delete ${counted(markers.length, "marker")}`)
}

export const clearHere = (project: EditorProject, time: number) => deleteMarkers(project, markersHere(project, time))
export const clearAll = (project: EditorProject) => deleteMarkers(project, markersOf(project))

/** Opens a marker to be edited. */
export function openMarker(project: EditorProject, marker: Marker | undefined): void {
  if (marker?.source === undefined) return
  if (isFromLoop(markersOf(project), marker)) {
    notify("This marker comes from a loop. Edit the loop in the code, or unroll it first.", "error")
  } else setEditingMarker(marker.source)
}

export const editHere = (project: EditorProject) => openMarker(project, markersHere(project)[0])
