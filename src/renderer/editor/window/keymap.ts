// The keys of the editor. Of two that match one press, the first one counts.

import { hasEditPoints } from "../actions/commands"
import { undoInTurn } from "../actions/in-turn"
import { nudge } from "../actions/selection/nudge"
import { jumpToSelection, selectChildren, selectParents } from "../actions/selection/select"
import type { Binding } from "../commands/keys/bindings"
import { IS_MAC } from "../commands/keys/labels"
import { LAYOUTS } from "../layout/layouts"
import { cover, setCover } from "../layout/shell"
import { SOURCE_KEYMAP } from "../monitor/source/at-work"
import { sourceActive, sourceOf } from "../monitor/source/source-monitor"
import type { EditorProject } from "../project/editor-project"
import { TOOL_KEYS } from "../timeline/tools/commands"

/** Alt with Shift changes the keyboard's language on other systems. */
const LAYOUT_CHORD = IS_MAC ? ["alt", "shift", "!mod"] : ["alt", "!shift", "!mod"]

/**
 * What is selected moves once the picture was pressed. Whoever was last at a clock, a file or the timeline steps through
 * the film, and would not see that a clip moved.
 */
const isNudging = (project: EditorProject) =>
  project.sel().length > 0 && project.clipFocus() && !project.timelineFocus() && !sourceActive(project)

/**
 * Directions as on a screen, where y grows downwards: up is -1, down is 1. `as const` keeps each
 * row a fixed tuple, and `satisfies` still checks that it is a key and two numbers.
 */
const NUDGES = [
  ["arrowleft", -1, 0],
  ["arrowright", 1, 0],
  ["arrowup", 0, -1],
  ["arrowdown", 0, 1],
] as const satisfies readonly (readonly [key: string, dx: number, dy: number])[]

/**
 * Makes eight bindings: the four arrows for a step of 1, then the same four for 10. `!shift` and
 * `shift` keep the two sets apart, so no press fits both. Where isNudging says no, the arrows are
 * left to the bindings that come later. In `editor` these have to stand before the arrows of
 * playback, which have no condition of their own and would otherwise take the press first.
 */
const nudgeKeys = [1, 10].flatMap((step) =>
  NUDGES.map(
    ([key, dx, dy]): Binding => ({
      keys: [key, step === 1 ? "!shift" : "shift"],
      title: step === 1 ? "Nudge the Selection by a Pixel" : "Nudge the Selection by 10 Pixels",
      section: "Edit",
      when: isNudging,
      repeat: true,
      // Direction times step: Shift with the left arrow gives -1 * 10 and 0 * 10, so the selection
      // goes ten pixels to the left and keeps its height.
      run: (project) => nudge(project, dx * step, dy * step),
    }),
  ),
)

/**
 * Looks up the source monitor of the project that the key was pressed in, so nothing of it is kept
 * here between two projects. It is shown as well as given the focus, since the key may be pressed
 * while it is out of sight.
 */
function goToSource(project: EditorProject): void {
  const { show, setFocus } = sourceOf(project)
  show(true)
  setFocus(true)
}

/**
 * What Escape does once nothing covers the window. Selection, tool, edit points and gap are states
 * of their own in the project, so each is reset by itself; a new kind of selection would need its
 * own line here. With nothing selected isNudging no longer holds, and the plain arrows go back to
 * stepping through the film.
 */
function letGo({ select, setTool, setEditPoints, setGap }: EditorProject): void {
  select(null)
  setTool("move")
  setEditPoints([])
  setGap(null)
}

/**
 * These only name commands: none has a condition or a function that needs a project. The modifiers
 * that are ruled out keep neighbours apart: K with mod alone searches, while K with mod and alt
 * fails the `!alt` of that entry and goes on to the shortcuts.
 */
const everywhere: Binding[] = [
  { keys: ["k", "mod", "!alt", "!shift"], command: "view.search" },
  { keys: ["p", "mod", "shift", "!alt"], command: "view.search" },
  { keys: ["k", "mod", "alt", "!shift"], command: "help.shortcuts" },
  { keys: ["n", "mod", "alt", "!shift"], command: "file.newProject" },
  { keys: ["o", "mod", "!shift", "!alt"], command: "file.open" },
  { keys: ["f10", "!shift"], command: "view.menuBar" },
]

/**
 * Order decides here, so an entry with a condition stands before the one that takes the same key
 * without it. Take the right arrow alone, where the keys of the source leave it: the trims ask for
 * alt and don't fit, then the nudge takes it if isNudging holds, and else play.nextFrame does. The
 * backslash fits the timeline's zoom only while the timeline has the focus, and selects the parent
 * group otherwise. An entry without a command brings its own title, section and function.
 */
const editor: Binding[] = [
  ...SOURCE_KEYMAP,
  // Whoever undoes an edit at once is faster than the window hears that there is something to undo.
  { keys: ["z", "mod", "!shift"], command: "edit.undo", run: (project) => undoInTurn(project) },
  { keys: ["z", "mod", "shift"], command: "edit.redo", run: (project) => undoInTurn(project, true) },
  { keys: ["y", "mod"], command: "edit.redo", run: (project) => undoInTurn(project, true) },
  { keys: ["backspace", "alt"], command: "edit.rippleDelete" },
  { keys: ["delete", "shift"], command: "edit.rippleDelete" },
  { keys: ["backspace"], command: "edit.delete" },
  { keys: ["delete"], command: "edit.delete" },
  { keys: ["d", "mod", "!shift"], command: "edit.duplicate" },
  { keys: ["d", "mod", "shift"], command: "clip.crossfade" },
  { keys: ["g", "mod", "!shift"], command: "clip.group" },
  { keys: ["g", "mod", "shift"], command: "clip.ungroup" },
  { keys: ["b", "mod", "shift"], command: "clip.addEditAll" },
  { keys: ["b", "mod", "!shift"], command: "clip.split" },
  { keys: ["l", "mod"], command: "clip.link" },
  { keys: ["c", "mod"], command: "edit.copy" },
  { keys: ["x", "mod", "!shift"], command: "edit.cut" },
  { keys: ["v", "mod", "shift"], command: "edit.pasteInsert" },
  { keys: ["v", "mod", "!shift"], command: "edit.paste" },
  { keys: ["h", "mod", "shift"], command: "clip.toggleHidden" },
  { keys: ["a", "mod"], command: "edit.selectAll" },
  { keys: ["i", "mod", "!shift", "!alt"], command: "file.import" },
  { keys: ["=", "mod"], command: "view.zoomIn", repeat: true },
  { keys: ["+", "mod"], command: "view.zoomIn", repeat: true },
  { keys: ["-", "mod"], command: "view.zoomOut", repeat: true },
  { keys: ["z", "!mod", "shift"], command: "view.fit" },
  { keys: ["0", "mod", "!shift"], command: "view.actual" },
  {
    keys: ["1", "mod", "!shift"],
    title: "Fit the Scene in the Monitor",
    section: "View",
    // The canvas is asked for at the press, not when the list is built. Without one, this key and
    // the next do nothing.
    run: ({ canvas }) => canvas()?.fit(),
  },
  {
    keys: ["2", "mod", "!shift"],
    title: "Zoom the Monitor to the Selection",
    section: "View",
    run: ({ canvas }) => canvas()?.fitSelection(),
  },
  { keys: ["=", "!mod"], command: "timeline.zoomIn", repeat: true },
  { keys: ["+", "!mod"], command: "timeline.zoomIn", repeat: true },
  { keys: ["-", "!mod"], command: "timeline.zoomOut", repeat: true },
  { keys: ["\\"], command: "timeline.zoomFit", when: ({ timelineFocus }) => timelineFocus() },
  { keys: ["t", "!mod", "shift"], command: "trim.edit" },
  { keys: ["t", "mod"], command: "trim.toggleType", when: hasEditPoints },
  { keys: ["e", "!mod"], command: "trim.extendToPlayhead", when: hasEditPoints },
  { keys: ["q", "!mod", "!shift", "!alt"], command: "trim.ripplePrevious" },
  { keys: ["w", "!mod", "!shift", "!alt"], command: "trim.rippleNext" },
  { keys: ["q", "!mod", "!shift", "alt"], command: "trim.previous" },
  { keys: ["w", "!mod", "!shift", "alt"], command: "trim.next" },
  { keys: ["q", "!mod", "shift", "!alt"], command: "trim.extendPrevious" },
  { keys: ["w", "!mod", "shift", "!alt"], command: "trim.extendNext" },
  { keys: ["arrowleft", "alt", "!shift"], command: "trim.backward", when: hasEditPoints, repeat: true },
  { keys: ["arrowright", "alt", "!shift"], command: "trim.forward", when: hasEditPoints, repeat: true },
  { keys: ["arrowleft", "alt", "shift"], command: "trim.backwardMany", when: hasEditPoints, repeat: true },
  { keys: ["arrowright", "alt", "shift"], command: "trim.forwardMany", when: hasEditPoints, repeat: true },
  { keys: ["6", "shift", "!alt"], command: "view.mixer" },
  { keys: ["5", "shift", "!alt"], command: "view.effectControls" },
  { keys: ["1", "shift", "!alt"], command: "view.assets" },
  { keys: ["7", "shift", "!alt"], command: "view.effects" },
  { keys: ["2", "shift", "!alt"], title: "Go to the Source Monitor", section: "View", run: goToSource },
  ...LAYOUTS.map(({ id, digit }) => ({ keys: [digit, ...LAYOUT_CHORD], command: `layout.${id}` })),
  { keys: ["0", ...LAYOUT_CHORD], command: "layout.reset" },
  ...TOOL_KEYS,
  { keys: ["s", "!mod"], command: "timeline.snap" },
  { keys: [";"], command: "clip.lift" },
  { keys: ["'"], command: "clip.extract" },
  {
    keys: [":"],
    title: "Go to Selection Start",
    section: "Playback",
    // Start and end share one function and differ only in the word they hand it, so a change to
    // how the jump works reaches both keys.
    run: (project) => jumpToSelection(project, "start"),
  },
  {
    keys: ['"'],
    title: "Go to Selection End",
    section: "Playback",
    run: (project) => jumpToSelection(project, "end"),
  },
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
  { keys: ["m", "!mod", "!shift", "!alt"], command: "markers.add" },
  { keys: ["m", "!mod", "shift", "!alt"], command: "markers.next", repeat: true },
  { keys: ["m", "mod", "shift", "!alt"], command: "markers.previous", repeat: true },
  { keys: ["m", "mod", "!shift", "alt"], command: "markers.clearHere" },
  { keys: ["m", "mod", "shift", "alt"], command: "markers.clearAll" },
  { keys: ["]", "!mod"], command: "clip.forward" },
  { keys: ["[", "!mod"], command: "clip.back" },
  {
    keys: ["\\"],
    title: "Select Parent Group (outside the timeline)",
    section: "Edit",
    run: selectParents,
  },
  { keys: ["enter", "!mod"], title: "Select Children of a Group", section: "Edit", run: selectChildren },
  {
    keys: ["escape"],
    title: "Restore the Program Monitor, or Close Export",
    section: "View",
    // Asked when a press is matched, so it sees the cover of that moment. This entry has to stay
    // before the other Escape: with a cover open, the first press only takes that away and leaves
    // the selection as it is. Then cover() is null, this entry no longer fits, and the next press
    // can go on to letGo.
    when: () => cover() !== null,
    run: () => setCover(null),
  },
  { keys: ["`", "!mod", "!alt"], command: "view.maximizeProgram" },
  { keys: ["escape"], title: "Deselect All and Return to the Selection Tool", section: "Edit", run: letGo },
  ...nudgeKeys,
  { keys: ["arrowleft", "!shift"], command: "play.prevFrame", repeat: true },
  { keys: ["arrowright", "!shift"], command: "play.nextFrame", repeat: true },
  { keys: ["arrowleft", "shift"], command: "play.backSecond", repeat: true },
  { keys: ["arrowright", "shift"], command: "play.forwardSecond", repeat: true },
  { keys: ["arrowup"], command: "play.prevEdit", repeat: true },
  { keys: ["arrowdown"], command: "play.nextEdit", repeat: true },
]

/**
 * Two lists, so that whoever installs them can treat them differently. Apart from the keys of the
 * source and the tools, which are spread in from elsewhere, no press fits an entry in both: O with
 * mod opens a file, while the O entries of the editor either rule out mod or ask for shift as
 * well. A new key in one list should be held against the other.
 */
export const KEYMAP = { everywhere, editor }
