import { selectedClips } from "../../actions/selection/selected"
import { projectCommands } from "../../commands/command"
import type { Timed } from "../../cuts/clips/timed"
import { isTarget } from "../../cuts/clips/timed"
import { hullOf } from "../../cuts/time/spans"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import type { TimelineLink } from "../../project/view/timeline-link"
import { setProgramMarks } from "./edit-marks"
import { editPoint, hasMarks, type Marks, markedRange, outFrame, programMarks, withIn, withOut } from "./marks"

const hasScene = ({ picture }: EditorProject) => picture.scene() !== undefined
const frameOf = (picture: Picture) => 1 / picture.fps()

/** The clips on lanes that edits reach, as the lanes are read: captions, then pictures and sounds, each from left to right. */
function reachedClips(timeline: TimelineLink): Timed[] {
  const shown = timeline.view()
  if (!shown) return []
  const ctx = shown.model()
  const captions = new Set(shown.captionLanes().map(({ id }) => id))
  const lanes = [...captions, ...[...shown.tracks().video, ...shown.tracks().audio].map(({ id }) => id)]
  return lanes
    .filter((lane) => captions.has(lane) || isTarget(ctx, lane))
    .flatMap((lane) => ctx.clips.filter(({ lanes }) => lanes.includes(lane)).toSorted((a, b) => a.start - b.start))
}

function markClip(project: EditorProject): void {
  const now = project.playhead.time()
  const clip = reachedClips(project.timeline).find(({ start, end }) => start <= now && end > now)
  if (clip) void setProgramMarks(project, { in: clip.start, out: clip.end }, "Mark Clip")
}

function markSelection(project: EditorProject): void {
  const model = project.timeline.view()?.model()
  const range = model && hullOf(selectedClips(project.selection, model))
  if (range) void setProgramMarks(project, { in: range.start, out: range.end }, "Mark Selection")
}

/** Goes to where the next or the last clip begins or ends. */
function goToEdit({ timeline, playhead, playback }: EditorProject, isForward: boolean): void {
  const points = reachedClips(timeline).flatMap(({ start, end }) => [start, end])
  const point = editPoint(points, playhead.time(), isForward)
  if (point === undefined) return
  playback.setTime(point)
  timeline.reveal(point)
}

const mark = (title: string, change: (marks: Marks, time: number, frame: number) => Marks) => ({
  title,
  isEnabled: hasScene,
  run(project: EditorProject) {
    const marks = change(
      programMarks(project.picture),
      project.picture.snap(project.playhead.time()),
      frameOf(project.picture),
    )
    return setProgramMarks(project, marks, title)
  },
})

/** Mark a part of the scene and go to its ends. */
export const MARK_COMMANDS = projectCommands([
  { id: "marks.in", icon: "markIn", menu: "Markers", group: 4, ...mark("Mark In", withIn) },
  { id: "marks.out", icon: "markOut", menu: "Markers", group: 4, ...mark("Mark Out", withOut) },
  { id: "marks.clip", title: "Mark Clip", menu: "Markers", group: 4, isEnabled: hasScene, run: markClip },
  {
    id: "marks.selection",
    title: "Mark Selection",
    menu: "Markers",
    group: 4,
    isEnabled: ({ selection }) => selection.sources().length > 0,
    run: markSelection,
  },
  {
    id: "marks.goIn",
    title: "Go to In",
    icon: "goIn",
    menu: "Markers",
    group: 5,
    isEnabled: hasScene,
    run: (project) =>
      project.playback.setTime(markedRange(programMarks(project.picture), project.picture.duration()).start),
  },
  {
    id: "marks.goOut",
    title: "Go to Out",
    icon: "goOut",
    menu: "Markers",
    group: 5,
    isEnabled: hasScene,
    run: (project) =>
      project.playback.setTime(
        outFrame(programMarks(project.picture), project.picture.duration(), frameOf(project.picture)),
      ),
  },
  { id: "marks.clearIn", menu: "Markers", group: 6, ...mark("Clear In", ({ out }) => ({ out })) },
  { id: "marks.clearOut", menu: "Markers", group: 6, ...mark("Clear Out", ({ in: start }) => ({ in: start })) },
  {
    id: "marks.clearBoth",
    menu: "Markers",
    group: 6,
    ...mark("Clear In and Out", () => ({})),
    isEnabled: (project) => hasMarks(programMarks(project.picture)),
  },
])

export const EDIT_POINT_COMMANDS = projectCommands([
  {
    id: "play.prevEdit",
    title: "Go to Previous Edit Point",
    icon: "prevEdit",
    menu: "Playback",
    group: 1,
    isEnabled: hasScene,
    run: (project) => goToEdit(project, false),
  },
  {
    id: "play.nextEdit",
    title: "Go to Next Edit Point",
    icon: "nextEdit",
    menu: "Playback",
    group: 1,
    isEnabled: hasScene,
    run: (project) => goToEdit(project, true),
  },
])
