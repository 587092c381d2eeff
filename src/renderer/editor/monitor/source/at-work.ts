// What commands and keys do while the Source monitor is the one at work. Otherwise they are about Program.

import { newCanvas } from "../../../../runtime/draw/canvas"
import type { Substitute } from "../../commands/command"
import type { Binding } from "../../commands/keys/bindings"
import type { Keys } from "../../commands/keys/match"
import type { EditorProject } from "../../project/editor-project"
import { notify } from "../../ui/toast"
import { hasMarks } from "../marks/marks"
import { savePicture } from "../save-picture"
import { type SourceMonitor, sourceActive, sourceOf } from "./source-monitor"

/**
 * What one command means for the Source monitor. Each act becomes a substitute for the command of
 * that id and, where it has a key, a binding as well, so both run the same code.
 */
interface SourceAct {
  command: string
  run(source: SourceMonitor, project: EditorProject): unknown
  /**
   * Left out, the act counts as enabled. Only the substitute asks this; the bindings in
   * SOURCE_KEYS carry no such check.
   */
  isEnabled?(source: SourceMonitor): boolean
  /** Given where the keys mean something else than the command's own, or must not reach the clips that are selected. */
  key?: { keys: Keys; title: string; repeat?: boolean }
}

const hasMarkers = ({ markers }: SourceMonitor) => markers().length > 0

const ACTS: readonly SourceAct[] = [
  {
    command: "markers.add",
    // Here and in the acts below, members are taken off the source and called bare, so they must
    // work without "this".
    run: ({ addMarker }) => addMarker(),
    key: { keys: ["m", "!mod", "!shift", "!alt"], title: "Add Marker" },
  },
  {
    command: "markers.next",
    run: ({ nextMarker }) => nextMarker(true),
    isEnabled: hasMarkers,
    key: { keys: ["m", "!mod", "shift", "!alt"], title: "Go to Next Marker", repeat: true },
  },
  {
    command: "markers.previous",
    run: ({ nextMarker }) => nextMarker(false),
    isEnabled: hasMarkers,
    key: { keys: ["m", "mod", "shift", "!alt"], title: "Go to Previous Marker", repeat: true },
  },
  {
    command: "play.shuttleLeft",
    run: ({ shuttle }) => shuttle(-1),
    key: { keys: ["j", "!mod"], title: "Shuttle Left" },
  },
  { command: "play.shuttleStop", run: ({ pause }) => pause(), key: { keys: ["k", "!mod"], title: "Shuttle Stop" } },
  {
    command: "play.shuttleRight",
    run: ({ shuttle }) => shuttle(1),
    key: { keys: ["l", "!mod"], title: "Shuttle Right" },
  },
  { command: "play.start", run: ({ setTime }) => setTime(0), key: { keys: ["home"], title: "Go to Start" } },
  {
    command: "play.end",
    // The duration is the moment after the last frame, so the end is one frame earlier: 10 seconds
    // at 25 frames a second goes to 9.96.
    run: ({ setTime, duration, fps }) => setTime(duration() - 1 / fps()),
    key: { keys: ["end"], title: "Go to End" },
  },
  {
    command: "play.prevFrame",
    run: ({ step }) => step(-1),
    key: { keys: ["arrowleft", "!alt", "!shift"], title: "Previous Frame", repeat: true },
  },
  {
    command: "play.backSecond",
    // Steps are counted in frames, so as many frames as the rate make a second: -25 at 25 frames a
    // second.
    run: ({ step, fps }) => step(-fps()),
    key: { keys: ["arrowleft", "!alt", "shift"], title: "Back One Second", repeat: true },
  },
  {
    command: "play.nextFrame",
    run: ({ step }) => step(1),
    key: { keys: ["arrowright", "!alt", "!shift"], title: "Next Frame", repeat: true },
  },
  {
    command: "play.forwardSecond",
    run: ({ step, fps }) => step(fps()),
    key: { keys: ["arrowright", "!alt", "shift"], title: "Forward One Second", repeat: true },
  },
  { command: "play.toggle", run: ({ toggle }) => toggle() },
  { command: "marks.in", run: ({ markIn }) => markIn() },
  { command: "marks.out", run: ({ markOut }) => markOut() },
  { command: "marks.goIn", run: ({ goIn }) => goIn() },
  { command: "marks.goOut", run: ({ goOut }) => goOut() },
  { command: "marks.clearIn", run: ({ marks, setMarks }) => setMarks({ out: marks().out }) },
  { command: "marks.clearOut", run: ({ marks, setMarks }) => setMarks({ in: marks().in }) },
  {
    command: "marks.clearBoth",
    run: ({ setMarks }) => setMarks({}),
    isEnabled: ({ marks }) => hasMarks(marks()),
  },
  { command: "file.saveFrame", run: saveSourceFrame },
]

/**
 * Saves the frame at the picture's own size, not at the size or resolution that the panel shows it
 * in.
 */
async function saveSourceFrame({ item, player, size }: SourceMonitor, project: EditorProject): Promise<void> {
  const { width, height } = size()
  // A width of 0 stands for having no picture. The item()! below relies on this return, as a
  // picture with a width belongs to an open item.
  if (width === 0) {
    notify("There is no picture to save: open a video, an image or a scene in the Source monitor.")
    return
  }
  // The canvas is made and painted in the callback, so that savePicture catches what goes wrong
  // there. Without a player it stays blank and is saved so.
  await savePicture(project, item()!.name, () => {
    const ctx = newCanvas(width, height)
    player()?.paint(ctx)
    return ctx.canvas
  })
}

/** The commands that both monitors know act on the one at work. */
export const SOURCE_SUBSTITUTES = ACTS.map(
  ({ command, isEnabled, run }): Substitute => ({
    command,
    when: sourceActive,
    // The source is looked up at each call, since this list is built once, before there is a
    // project to ask.
    isEnabled: (project) => isEnabled?.(sourceOf(project)) ?? true,
    run: (project) => run(sourceOf(project), project),
  }),
)

const SECTION = "Source Monitor (while it has focus)"

/**
 * Acts without a key, such as play.toggle, add no binding here and are reached through their
 * command alone. The bindings hold only while Source is at work, so the same keys can mean
 * something else in Program.
 */
export const SOURCE_KEYS: readonly Binding[] = [
  ...ACTS.flatMap(({ key, run }): Binding[] => {
    // An empty list makes flatMap drop the act.
    return key
      ? [{ ...key, section: SECTION, when: sourceActive, run: (project) => run(sourceOf(project), project) }]
      : []
  }),
  {
    keys: ["escape"],
    title: "Back to the Program Monitor",
    section: SECTION,
    when: sourceActive,
    // This only changes the place of work. The clip stays open with its marks.
    run: ({ workplace }) => workplace.workAt("beside"),
  },
]
