/*
 * Decides what a pointer press on the timeline starts. `pressLane` finds the time and the clip
 * under the pointer and passes them to the tool's entry in `PRESSES`; tools without one go to
 * `pressClip`, which picks between trimming, dragging apart, toggling and moving. `pressBeside`
 * does the same for the room outside the lanes, where there is no clip to find. The middle button
 * pans in both, whatever the tool.
 */
import { pickedOf } from "../../actions/cutting/picked"
import { splitAt } from "../../actions/cutting/split"
import { insertText } from "../../actions/text/new-text"
import { type Tool, trimKind } from "../../lanes/tools"
import type { Clip, Lane } from "../../lanes/tracks"
import type { Timeline } from "../timeline"
import { usedTool } from "../tools/used-tool"
import { dragBody } from "./drag-body"
import { dragEdge } from "./drag-edge"
import { type Hit, hitAt } from "./hit"
import { dragApart } from "./moving/drag-apart"
import { moveClips } from "./moving/move-clips"
import { penKey } from "./pen"
import { hasMod, pointerTime } from "./pointer"
import { razorTime } from "./razor"
import { dragMarquee } from "./selecting/marquee"
import { takesAlone } from "./selecting/selecting"
import { selectTrack } from "./selecting/track-select"
import { pan, zoomAtPointer } from "./view/pan"

/**
 * What `pressLane` works out once for all tools. `time` is not snapped to the picture, so whoever
 * needs that does it, as `type` does here and `penKey` on its own. Without a `hit` the press is on
 * empty room.
 */
interface Press {
  timeline: Timeline
  event: PointerEvent
  lane: Lane
  time: number
  hit: Hit | undefined
}

/** What the tools do that have a press to themselves. The others select, move and trim. */
const PRESSES: Partial<Record<Tool, (press: Press) => void>> = {
  hand: ({ timeline, event }) => pan(timeline, event),
  zoom: ({ timeline, event }) => zoomAtPointer(timeline, event),
  type({ timeline: { project }, time }) {
    // The tool goes back to "move" right away, so one press inserts one text.
    project.tools.setTool("move")
    void insertText(project, { time: project.picture.snap(time) })
  },
  pen({ timeline, time, hit, ...press }) {
    if (hit) void penKey(timeline, hit.clip, time)
    else dragMarquee(timeline, press.event, press.lane)
  },
  razor({ timeline, event, hit }) {
    const time = razorTime(timeline, event)
    // With Shift the cut needs no clip under the pointer, as it names no nodes; without it, a
    // press on empty room does nothing.
    if (event.shiftKey) void splitAt(timeline.project, { time, all: true })
    else if (hit) void splitAt(timeline.project, { time, nodes: [hit.clip.node] })
  },
  trackForward: (press) => pressTrackSelect(press, true),
  trackBackward: (press) => pressTrackSelect(press, false),
  slip: ({ timeline, event, hit, lane }) =>
    hit ? dragBody(timeline, event, hit.clip, "slip") : dragMarquee(timeline, event, lane),
  slide: ({ timeline, event, hit, lane }) =>
    hit ? dragBody(timeline, event, hit.clip, "slide") : dragMarquee(timeline, event, lane),
}

/** A press on a lane: on one of its clips, or on the empty room beside them. */
export function pressLane(timeline: Timeline, event: PointerEvent, lane: Lane): void {
  if (event.button === 1) {
    event.preventDefault()
    pan(timeline, event)
    return
  }
  if (event.button !== 0) return
  // Any press with the main button drops the picked gap, before a tool can pick something else.
  pickedOf(timeline.project).setGap(null)
  const time = pointerTime(timeline, event)
  const press = { timeline, event, lane, time, hit: hitAt(lane, time, timeline.viewport.zoom()) }
  const tool = usedTool(timeline.project.tools)
  const own = PRESSES[tool]
  if (own) own(press)
  else pressClip(press, tool)
}

/** A press on the empty room above or below all lanes. */
export function pressBeside(timeline: Timeline, event: PointerEvent): void {
  const tool = usedTool(timeline.project.tools)
  if (event.button === 1 || (event.button === 0 && tool === "hand")) {
    event.preventDefault()
    pan(timeline, event)
  } else if (event.button === 0 && tool === "zoom") zoomAtPointer(timeline, event)
  else if (event.button === 0) {
    pickedOf(timeline.project).setGap(null)
    dragMarquee(timeline, event)
  }
}

function pressClip({ timeline, event, lane, hit }: Press, tool: Tool): void {
  if (!hit) {
    dragMarquee(timeline, event, lane)
    return
  }
  const { clip, edge } = hit
  // Undefined away from an edge, or when the tool has no trim for these keys. A press on an edge
  // then counts as one on the clip's body and goes on to the branches below. As trimming is asked
  // first, Shift on an edge toggles the selection only if no trim takes it.
  const trim = edge && trimKind(tool, hasMod(event), event.shiftKey)
  if (edge && trim) dragEdge(timeline, event, clip, edge, trim)
  else if (tool === "move" && clip.linked && takesAlone(event) && !event.shiftKey)
    dragApart(timeline, event, clip, lane)
  else if (event.shiftKey) timeline.project.selection.select(clip.node.source, { toggle: true })
  else moveClips(timeline, event, clip)
}

/** Takes everything from a time on, on all lanes or with Shift on one, and goes on as a move. */
function pressTrackSelect({ timeline, event, lane, time, hit }: Press, isForward: boolean): void {
  // Must come first: the choice of the grabbed clip below reads the selection that this makes.
  selectTrack(timeline, time, isForward, event.shiftKey ? lane.id : undefined)
  const grabbed =
    hit && timeline.project.selection.isSelected(hit.clip.node.source) ? hit.clip : firstSelected(timeline, lane)
  // The `true` keeps a click from narrowing the fresh selection to the grabbed clip.
  if (grabbed) moveClips(timeline, event, grabbed, true)
}

function firstSelected({ project, lanes }: Timeline, lane: Lane): Clip | undefined {
  const isSelected = ({ node }: Clip) => project.selection.isSelected(node.source)
  const { video, audio } = lanes.tracks()
  // The pressed lane goes first, so that the clip that stands for the drag is near the pointer if
  // possible. Its side matters: `moveClips` changes lanes on that side alone, and not at all for a
  // caption.
  for (const { clips } of [lane, ...lanes.captionLanes(), ...video, ...audio]) {
    const found = clips.find(isSelected)
    if (found) return found
  }
  return undefined
}
