// The keys that lead through the film and move what is selected in its picture.

import { nudge } from "../actions/selection/nudge"
import type { Binding } from "../commands/keys/bindings"
import type { EditorProject } from "../project/editor-project"
import { SOURCE_KEYS } from "./source/at-work"
import { sourceOf } from "./source/source-monitor"

/**
 * What is selected moves once the picture was pressed. Whoever was last at a clock, a file or the timeline steps through
 * the film, and would not see that a clip moved.
 */
const isNudging = ({ selection, workplace }: EditorProject) =>
  selection.sources().length > 0 && workplace.place() === "picture"

const NUDGES = [
  ["arrowleft", -1, 0],
  ["arrowright", 1, 0],
  ["arrowup", 0, -1],
  ["arrowdown", 0, 1],
] as const satisfies readonly (readonly [key: string, dx: number, dy: number])[]

const nudgeKeys = [1, 10].flatMap((step) =>
  NUDGES.map(
    ([key, dx, dy]): Binding => ({
      keys: [key, step === 1 ? "!shift" : "shift"],
      title: step === 1 ? "Nudge the Selection by a Pixel" : "Nudge the Selection by 10 Pixels",
      section: "Edit",
      edits: "clips",
      when: isNudging,
      repeat: true,
      run: (project) => nudge(project, dx * step, dy * step),
    }),
  ),
)

function goToSource(project: EditorProject): void {
  sourceOf(project).show(true)
  project.workplace.workAt("source")
}

export const MONITOR_KEYS: readonly Binding[] = [
  ...SOURCE_KEYS,
  { keys: ["home"], command: "play.start" },
  { keys: ["end"], command: "play.end" },
  { keys: ["j", "!mod"], command: "play.shuttleLeft" },
  { keys: ["k", "!mod"], command: "play.shuttleStop" },
  { keys: ["l", "!mod"], command: "play.shuttleRight" },
  { keys: ["i", "!mod", "!shift", "!alt"], command: "marks.in" },
  { keys: ["o", "!mod", "!shift", "!alt"], command: "marks.out" },
  { keys: ["x", "!mod", "!shift", "!alt"], command: "marks.clip" },
  { keys: ["/", "!mod"], command: "marks.selection" },
  { keys: ["i", "!mod", "shift", "!alt"], command: "marks.goIn" },
  { keys: ["o", "!mod", "shift", "!alt"], command: "marks.goOut" },
  { keys: ["i", "mod", "shift", "!alt"], command: "marks.clearIn" },
  { keys: ["o", "mod", "shift", "!alt"], command: "marks.clearOut" },
  { keys: ["x", "mod", "shift", "!alt"], command: "marks.clearBoth" },
  { keys: [",", "!mod"], command: "clip.insert" },
  { keys: [".", "!mod"], command: "clip.overwrite" },
  { keys: ["arrowleft", "!shift"], command: "play.prevFrame", repeat: true },
  { keys: ["arrowright", "!shift"], command: "play.nextFrame", repeat: true },
  { keys: ["arrowleft", "shift"], command: "play.backSecond", repeat: true },
  { keys: ["arrowright", "shift"], command: "play.forwardSecond", repeat: true },
  { keys: ["arrowup"], command: "play.prevEdit", repeat: true },
  { keys: ["arrowdown"], command: "play.nextEdit", repeat: true },
  {
    keys: ["1", "mod", "!shift"],
    title: "Fit the Scene in the Monitor",
    section: "View",
    run: ({ canvas }) => canvas()?.fit(),
  },
  {
    keys: ["2", "mod", "!shift"],
    title: "Zoom the Monitor to the Selection",
    section: "View",
    run: ({ canvas }) => canvas()?.fitSelection(),
  },
  { keys: ["2", "shift", "!alt"], title: "Go to the Source Monitor", section: "View", run: goToSource },
  ...nudgeKeys,
]
