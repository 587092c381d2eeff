/*
 * Ties the markers panel to the left dock and puts marker deletion and selection in place of two
 * edit commands while markers are at work.
 */
import { inTurn } from "../../actions/in-turn"
import type { Room } from "../../commands/room"
import type { EditorProject } from "../../project/editor-project"
import { markerListOf } from "./marker-list"
import { MarkersPanel } from "./markers-panel"

/**
 * With no marker chosen this is false, so edit.selectAll isn't replaced then either.
 */
const isAtWork = (project: EditorProject) =>
  project.workplace.subject() === "markers" && markerListOf(project).chosen().length > 0

export const MARKERS: Room = {
  substitutes: [
    { command: "edit.delete", when: isAtWork, run: inTurn((project) => markerListOf(project).deleteChosen()) },
    { command: "edit.selectAll", when: isAtWork, run: (project) => markerListOf(project).pickAll() },
  ],
  panel: {
    dock: "left",
    id: "markers",
    title: "Markers",
    icon: "marker",
    command: "view.markers",
    view: MarkersPanel,
    isApart: true,
  },
}
