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
export interface Timeline extends Viewport, SceneLanes, ClipNotes, LaneLayout, Marks {
  project: EditorProject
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
    ...createViewport(project, latest(project).timeline?.left()),
    ...lanes,
    ...createClipNotes(project, lanes),
    ...createLaneLayout(project, lanes),
    ...createMarks(project),
  }
  latest(project).timeline = timeline
  return timeline
}

/** The timeline that shows the project; none while its panel doesn't stand. */
export const timelineOf = (project: EditorProject): Timeline | undefined =>
  project.timeline() ? latest(project).timeline : undefined
