/*
 * Turns the editor's current state into what a chat message tells the agent about it. readViewer
 * reads the playhead, picture and selection once and builds two matching results: the viewer data
 * for the agent and the chips that show the same facts to the person. The chip keys link the two,
 * since omit takes the keys of the left-out chips and blanks the matching fields.
 */
import { untrack } from "solid-js"
import type { ViewerContext } from "../../../../shared/chat/chat"
import { seenScene } from "../../../../shared/chat/scene-in-words"
import { displayName } from "../../elements/names"
import type { EditorProject } from "../../project/editor-project"
import type { IconName } from "../../ui/icon"

// What the editor shows when a message goes to an agent, and the chips by which the person sees and leaves out its parts.

export type ChipKey = "scene" | "time" | "selection"

export interface ContextChip {
  key: ChipKey
  icon: IconName
  label: string
  /** What the agent is told. */
  title: string
}

export type Viewed = Pick<EditorProject, "id" | "info" | "playhead" | "picture" | "selection">

/** While the film plays it changes no more than twice a second. */
export function readViewer({ id, info, playhead, picture, selection }: Viewed): {
  viewer: ViewerContext
  chips: ContextChip[]
} {
  // The result is dropped: the call is there for its tracking, because the time itself is read
  // untracked during playback.
  playhead.calm()
  const scene = picture.scene()
  const projectName = info()?.name
  const sceneName = scene ? String(scene.props.name || scene.props.title || scene.id) : null
  const [start, end] = picture.workarea()
  // The work area counts as a marked range only when the scene itself carries one as an array;
  // otherwise the time chip shows the playhead.
  const range = Array.isArray(scene?.props.workarea) ? { start, end } : null
  // Rounded to hundredths, so 12.3456 becomes 12.35.
  const time = Math.round((playhead.playing() ? untrack(playhead.time) : playhead.time()) * 100) / 100
  // Nodes without a source are dropped here, so they reach neither the chip nor the agent.
  const selected = selection
    .nodes()
    .flatMap((node) => (node.source ? [{ source: node.source, label: displayName(node) }] : []))
  // The last selected node stands for the selection; with none, no chip is added and the selected
  // fields are null.
  const primary = selected.at(-1)
  const chips: ContextChip[] = [
    {
      key: "scene",
      icon: "layers",
      label: seenScene({ sceneId: scene?.id, sceneName, projectName }),
      title: "The scene you are on goes with your message",
    },
    range
      ? {
          key: "time",
          icon: "stopwatch",
          label: `${clock(start)}-${clock(end)}`,
          title: "The marked range (In to Out) goes with your message",
        }
      : { key: "time", icon: "stopwatch", label: clock(time), title: "The playhead time goes with your message" },
  ]
  if (primary) {
    const labels = selected.map(({ label }) => label)
    const label = labels.length > 1 ? `${labels.length} clips` : primary.label
    chips.push({ key: "selection", icon: "target", label, title: `Selected: ${labels.join(", ")}` })
  }
  return {
    viewer: {
      ...{ projectId: id, projectName, sceneId: scene?.id ?? picture.sceneId(), sceneName, time, range },
      ...{ selected: primary?.source ?? null, selectedLabel: primary?.label ?? null, selection: selected },
    },
    chips,
  }
}

/** The view without what the person left out. Without its scene nothing of it says anything. */
export function omit(viewer: ViewerContext, left: ReadonlySet<ChipKey>): ViewerContext {
  // Comes first because it makes the other keys irrelevant: the fields stay, marked as dismissed.
  if (left.has("scene")) return { ...viewer, dismissed: true }
  return {
    ...viewer,
    ...(left.has("time") && { time: undefined, range: null }),
    ...(left.has("selection") && { selected: null, selectedLabel: null, selection: [] }),
  }
}

/** "1:02.5" */
function clock(seconds: number): string {
  // Rounding to tenths before splitting carries into the minutes: 59.96 gives 600 tenths and reads
  // "1:00.0", not "0:60.0".
  const tenths = Math.round(seconds * 10)
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, "0")}`
}
