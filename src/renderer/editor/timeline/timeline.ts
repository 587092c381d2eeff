import type { EditorProject } from "../project/editor-project"
import { perProject } from "../project/per-project"
import { type ClipNotes, createClipNotes } from "./state/clip-notes"
import { display } from "./state/display"
import { createLaneLayout, type LaneLayout } from "./state/lane-layout"
import { createMarks, type Marks } from "./state/marks"
import { createSceneLanes, type SceneLanes } from "./state/scene-lanes"
import { createViewport, type Viewport } from "./state/viewport"

/**
 * The timeline of the open project: which lanes there are, what part of them shows, and what is pointed at. Its views,
 * its gestures and the commands that work on lanes share it. What lasts lies beside the project or on this machine.
 */
export interface Timeline {
  project: EditorProject
  viewport: Viewport
  lanes: SceneLanes
  notes: ClipNotes
  layout: LaneLayout
  marks: Marks
  /** The elements that places are measured by, once they stand in the page. */
  refs: TimelineRefs
  /** A scene that is put into another one stays one clip. */
  nests(): boolean
}

export interface TimelineRefs {
  /** As wide as the lanes: its left edge is at `scroll`. */
  lanes?: HTMLElement
  body?: HTMLElement
  video?: HTMLElement
  audio?: HTMLElement
}

const latest = perProject((): { timeline?: Timeline } => ({}))

/** Makes the timeline that stands for the project as long as its panel does. */
export function createTimeline(project: EditorProject): Timeline {
  const lanes = createSceneLanes(project)
  const timeline: Timeline = {
    project,
    refs: {},
    nests: () => display("nest"),
    // Other pages are visits: whoever comes back goes on where they were.
    viewport: createViewport(project, latest(project).timeline?.viewport.left()),
    lanes,
    notes: createClipNotes(project.picture, project.view, lanes),
    layout: createLaneLayout(project, lanes),
    marks: createMarks(project.selection),
  }
  latest(project).timeline = timeline
  return timeline
}

/** The timeline that shows the project; none while its panel doesn't stand. */
export const timelineOf = (project: EditorProject): Timeline | undefined =>
  project.timeline.view() ? latest(project).timeline : undefined
