/*
 * Builds the entries of a marker's menu and, for other callers too, the list of named colours.
 * Choosing an entry calls the marker actions, which write to the source.
 */
import { MARKER_COLORS, type Marker } from "../../../../runtime/timing/markers"
import type { EditorProject } from "../../project/editor-project"
import type { MenuEntry } from "../../ui/menu/entries"
import { clearAll, deleteMarkers, openMarker, setMarkers } from "./edit-markers"

/**
 * Colour and delete act on this marker alone, while "Clear Markers" takes all those of the scene.
 */
export function markerMenu(project: EditorProject, marker: Marker): MenuEntry[] {
  return [
    { label: "Edit Marker...", run: () => openMarker(project.picture, marker) },
    { separator: true },
    ...colorEntries((color) => setMarkers(project.edits, [marker], { color }, "Colour Marker"), marker.label),
    { separator: true },
    { label: "Delete Marker", run: () => void deleteMarkers(project.edits, [marker]) },
    { label: "Clear Markers", run: () => void clearAll(project) },
  ]
}

/** The colours that have a name. */
export function colorEntries(pick: (color: string) => unknown, current?: string): MenuEntry[] {
  // Without `current` the entries have no `checked` field at all, rather than one that is false.
  return [...MARKER_COLORS].map(([name, color]) => ({
    label: name,
    color,
    ...(current !== undefined && { checked: name === current }),
    // Hands over the name, not the colour value that the menu shows.
    run: () => void pick(name),
  }))
}
