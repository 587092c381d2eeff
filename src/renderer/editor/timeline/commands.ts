// What the timeline shows, and what its lanes do.

import { toggleSyncLock } from "../actions/cutting/sync-lock"
import { type ProjectCommand, projectCommands } from "../commands/command"
import { type LaneSwitch, withLanes } from "../lanes/state/lane-state"
import type { Lane, Side } from "../lanes/tracks"
import { setBottomTab, setCover } from "../layout/shell"
import type { EditorProject } from "../project/editor-project"
import type { ViewState } from "../project/view/view-state"
import type { IconName } from "../ui/icon"
import {
  activeLane,
  expandAll,
  minimizeAll,
  showsAutomation,
  showsDuplicates,
  toggleAutomation,
  toggleDuplicates,
  toggleHeight,
  toggleHidden,
  toggleKeyRows,
  toggleLane,
  toggleMute,
  togglePatch,
} from "./heads/lane-actions"
import { toggleTake } from "./recording/take"
import { type DisplaySwitch, display, toggleDisplay } from "./state/display"
import type { LaneLayout } from "./state/lane-layout"
import { type Timeline, timelineOf } from "./timeline"

export const ZOOM_STEP = 1.5

/** Keeps the playhead where it is, or the middle while the playhead is out of view. */
export function zoomTimeline({ project, viewport }: Timeline, factor: number): void {
  const playhead = viewport.x(project.playhead.time())
  const isInView = playhead >= 0 && playhead <= viewport.laneW()
  viewport.zoomAt(isInView ? playhead : viewport.laneW() / 2, viewport.zoom() * factor)
}

const onTimeline = (act: (timeline: Timeline) => unknown) => ({
  isEnabled: (project: EditorProject) => timelineOf(project) !== undefined,
  run(project: EditorProject) {
    const timeline = timelineOf(project)
    if (timeline) act(timeline)
  },
})

function showLanes(layout: LaneLayout): void {
  setCover(null)
  setBottomTab("timeline")
  layout.setMinimized(false)
}

/** How gestures act, in the Clip menu. */
const gestureSwitch = (id: DisplaySwitch, title: string, icon: IconName): ProjectCommand => ({
  id: `timeline.${id}`,
  title,
  icon,
  menu: "Clip",
  group: 5,
  edits: "tools",
  isChecked: () => display(id),
  run: () => toggleDisplay(id),
})

const VIEW = { menu: "View", submenu: "Timeline" } as const

const shownSwitch = (id: DisplaySwitch, title: string, icon?: IconName): ProjectCommand => ({
  id: `timeline.${id}`,
  title,
  icon,
  ...VIEW,
  group: 4,
  isChecked: () => display(id),
  run: () => toggleDisplay(id),
})

const whenShown = (project: EditorProject, test: (timeline: Timeline) => boolean) => {
  const timeline = timelineOf(project)
  return timeline !== undefined && test(timeline)
}

const TRACK = { menu: "Clip", submenu: "Track", group: 6 } as const

/** Also lanes that have since gone. */
const soloed = (view: ViewState) =>
  Object.entries(view.tracks().lanes ?? {}).flatMap(([id, { solo }]) => (solo ? id : []))

interface LaneRow {
  id: string
  title: string
  icon?: IconName
  /** Without them any lane will do. */
  sides?: readonly Side[]
  /** What else has to hold of the lane. */
  isFor?(timeline: Timeline, lane: Lane): boolean
  act(timeline: Timeline, lane: Lane): unknown
}

const laneCommand = ({ id, title, icon, sides, isFor, act }: LaneRow): ProjectCommand => {
  const laneOf = (timeline: Timeline) => {
    const lane = activeLane(timeline, sides)
    return lane && (isFor?.(timeline, lane) ?? true) ? lane : undefined
  }
  return {
    id: `lane.${id}`,
    title,
    icon,
    ...TRACK,
    isEnabled: (project) => whenShown(project, (timeline) => laneOf(timeline) !== undefined),
    run(project) {
      const timeline = timelineOf(project)
      const lane = timeline && laneOf(timeline)
      return lane && act(timeline, lane)
    },
  }
}

const turns = (name: LaneSwitch) => (timeline: Timeline, lane: Lane) => toggleLane(timeline.project.view, lane, name)

const SEEN: readonly Side[] = ["video", "caption"]
const HEARD: readonly Side[] = ["audio"]
const PLAIN: readonly Side[] = ["video", "audio"]

export const TIMELINE_COMMANDS = projectCommands([
  { id: "timeline.zoomIn", title: "Zoom In", ...VIEW, ...onTimeline((timeline) => zoomTimeline(timeline, ZOOM_STEP)) },
  {
    id: "timeline.zoomOut",
    title: "Zoom Out",
    ...VIEW,
    ...onTimeline((timeline) => zoomTimeline(timeline, 1 / ZOOM_STEP)),
  },
  { id: "timeline.zoomFit", title: "Zoom to Fit", ...VIEW, ...onTimeline((timeline) => timeline.viewport.fit()) },
  gestureSwitch("snap", "Snap in Timeline", "magnet"),
  gestureSwitch("nest", "Insert and Overwrite Scenes as Nests", "nest"),
  gestureSwitch("linked", "Linked Selection", "link"),
  shownSwitch("captions", "Show Caption Tracks", "captions"),
  shownSwitch("thumbnails", "Show Video Thumbnails"),
  shownSwitch("waveforms", "Show Audio Waveform"),
  shownSwitch("videoNames", "Show Video Names"),
  shownSwitch("audioNames", "Show Audio Names"),
  {
    id: "timeline.automation",
    title: "Show Volume Automation",
    ...VIEW,
    group: 4,
    isChecked: (project) => whenShown(project, showsAutomation),
    ...onTimeline(toggleAutomation),
  },
  {
    id: "timeline.duplicates",
    title: "Show Duplicate Frame Markers",
    ...VIEW,
    group: 4,
    isChecked: (project) => whenShown(project, () => showsDuplicates(project.view)),
    ...onTimeline(({ project }) => toggleDuplicates(project.view)),
  },
  { id: "timeline.expandAll", title: "Expand All Tracks", ...VIEW, group: 5, ...onTimeline(expandAll) },
  { id: "timeline.minimizeAll", title: "Minimize All Tracks", ...VIEW, group: 5, ...onTimeline(minimizeAll) },
  {
    id: "timeline.goToTime",
    title: "Go to Timecode",
    menu: "Playback",
    group: 1,
    ...onTimeline((timeline) => {
      showLanes(timeline.layout)
      timeline.marks.setEditingTime(true)
    }),
  },
  ...(
    [
      {
        id: "target",
        title: "Toggle Track Target",
        sides: PLAIN,
        act: turns("target"),
      },
      { id: "patch", title: "Toggle Source Patch", sides: PLAIN, act: togglePatch },
      {
        id: "lock",
        title: "Toggle Track Lock",
        icon: "lock",
        act: turns("locked"),
      },
      { id: "hide", title: "Toggle Track Output", icon: "eye", sides: SEEN, act: toggleHidden },
      { id: "mute", title: "Mute Track", icon: "speakerOff", sides: HEARD, act: toggleMute },
      {
        id: "solo",
        title: "Solo Track in Monitor",
        sides: HEARD,
        act: turns("solo"),
      },
      {
        id: "voiceover",
        title: "Record Voice-over",
        icon: "mic",
        sides: HEARD,
        act: ({ project }, lane) => toggleTake(project, lane),
      },
      {
        id: "keyframes",
        title: "Show Track Keyframes",
        icon: "diamond",
        isFor: ({ layout }, lane) => layout.keyRows(lane).length > 0,
        act: toggleKeyRows,
      },
      {
        id: "rename",
        title: "Rename Track",
        act(timeline, lane) {
          showLanes(timeline.layout)
          timeline.layout.showLane(lane)
          timeline.marks.setRenaming(lane.id)
        },
      },
      {
        id: "collapse",
        title: "Collapse Track",
        sides: PLAIN,
        act: turns("collapsed"),
      },
      { id: "height", title: "Toggle Track Height", sides: PLAIN, act: toggleHeight },
    ] satisfies LaneRow[]
  ).map(laneCommand),
  {
    id: "lane.syncLock",
    title: "Toggle Sync Lock",
    icon: "syncLock",
    ...TRACK,
    isEnabled: (project) => timelineOf(project) !== undefined,
    run: toggleSyncLock,
  },
  {
    id: "lane.clearSolo",
    title: "Clear Solo",
    ...TRACK,
    isEnabled: (project) => soloed(project.view).length > 0,
    run: (project) =>
      project.view.setTracks({ lanes: withLanes(project.view.tracks(), soloed(project.view), { solo: undefined }) }),
  },
])
