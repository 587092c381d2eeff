/*
 * Keeps the chosen export destination in a stored signal and starts the form that belongs to it.
 * The type and the guard on the stored value both follow from the one list, so an id added there
 * is accepted by both.
 */
import type { EditorProject } from "../project/editor-project"
import { createStored } from "../ui/stored"
import { exportFormOf } from "./form/export-form"
import { handoffFormOf } from "./handoff/handoff-form"

export const DESTINATIONS = [
  { id: "file", label: "Media File" },
  { id: "handoff", label: "Captions & Cut" },
  { id: "youtube", label: "YouTube" },
] as const

type Destination = (typeof DESTINATIONS)[number]["id"]

/** Where the Export page leads. */
export const [destination, setDestination] = createStored<Destination>(
  "pelmor:export-destination",
  "file",
  (value): value is Destination => DESTINATIONS.some(({ id }) => id === value),
)

/** Exports the open scene as the page shows it. */
export function startShown(project: EditorProject): void {
  const scene = project.picture.scene()
  if (scene?.id === undefined) return
  // The captions and cut have a form of their own; the other two destinations start the scene's
  // export form.
  void (destination() === "handoff" ? handoffFormOf(project, scene) : exportFormOf(project, scene.id)).start()
}
