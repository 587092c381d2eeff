/*
 * Holds the state behind the markers panel: the search text, the hidden colours and the picked
 * addresses. The live markers pass through the filters into shown, and shown through the picks
 * into chosen, which is what deleting and colouring work on. Picks outlast the filters: a picked
 * marker that gets hidden drops out of chosen and returns when it is shown again.
 */
import { createMemo, createSignal } from "solid-js"
import { MARKER_COLORS, type Marker } from "../../../../runtime/timing/markers"
import { counted } from "../../../../shared/numbers"
import { deleteMarkers, goToMarker, liveMarkers, setMarkers } from "../../actions/markers/edit-markers"
import type { EditorProject } from "../../project/editor-project"
import { perProject } from "../../project/per-project"
import { type ClickKeys, pickRows } from "../../ui/lists/pick-rows"

/** The scene's markers, as the panel searches, filters and picks them. */
export const markerListOf = perProject(createMarkerList)

function createMarkerList(project: EditorProject) {
  const all = liveMarkers(project.picture)
  const [query, setQuery] = createSignal("")
  const [hidden, setHidden] = createSignal<ReadonlySet<string>>(new Set())
  const [picked, setPicked] = createSignal<ReadonlySet<string>>(new Set())
  // No signal, since nothing drawn depends on it; click alone reads and moves it.
  let anchor: string | null = null

  const shown = createMemo(() => {
    const words = query().trim().toLowerCase()
    // An empty query is contained in any text, so it lets all markers through.
    const matches = ({ name, comment }: Marker) =>
      name.toLowerCase().includes(words) || comment.toLowerCase().includes(words)
    return all().filter((marker) => !hidden().has(marker.label) && matches(marker))
  })
  const isPicked = ({ source }: Marker) => source !== undefined && picked().has(source)
  /** A marker that is hidden is never changed with the others. */
  const chosen = createMemo(() => shown().filter(isPicked))
  // Markers without an address fall out here, as flatMap flattens the empty array to nothing.
  const addresses = (markers: readonly Marker[]) => markers.flatMap(({ source }) => source ?? [])

  return {
    all,
    shown,
    chosen,
    isPicked,
    query,
    setQuery,
    /** Every colour that a marker can have by name, and those that markers have without one. */
    labels: createMemo(() => [...new Set([...MARKER_COLORS.keys(), ...all().map(({ label }) => label)])]),
    isHidden: (label: string) => hidden().has(label),
    toggleLabel(label: string): void {
      const next = new Set(hidden())
      // delete returns true if the label was hidden, which shows it again; otherwise it is added.
      // The copy gives the signal a new object to notice.
      if (!next.delete(label)) next.add(label)
      setHidden(next)
    },

    click(marker: Marker, keys: ClickKeys): void {
      goToMarker(project, marker)
      // The playhead has moved by now, but a marker without an address can't be picked.
      if (marker.source === undefined) return
      const next = pickRows(addresses(shown()), { picked: [...picked()], anchor }, marker.source, keys)
      setPicked(new Set(next.picked))
      anchor = next.anchor
      project.workplace.workOn("markers")
    },
    pickAll(): void {
      setPicked(new Set(addresses(shown())))
      project.workplace.workOn("markers")
    },
    async deleteChosen(): Promise<void> {
      // Must be read before the picks are cleared, for chosen is empty right after.
      const markers = chosen()
      setPicked(new Set<string>())
      await deleteMarkers(project.edits, markers)
    },
    colorChosen: (color: string) =>
      setMarkers(project.edits, chosen(), { color }, `Colour ${counted(chosen().length, "marker")}`),
  }
}
