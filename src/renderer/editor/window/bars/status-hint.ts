// One sentence that says what the tool in hand does, and what the modifier keys that are held now change.

import { IS_MAC } from "../../commands/keys/labels"

/**
 * The keys that are held, named by what they do, so that the sentences need no case for each
 * system.
 */
export interface Modifiers {
  shift: boolean
  alt: boolean
  /** Command on a Mac, Ctrl elsewhere. */
  mod: boolean
}

/**
 * Shared as a starting value by the status bar and as a default here, so it must not be written
 * to; modifiersAfter builds its own object.
 */
export const NO_MODIFIERS: Modifiers = { shift: false, alt: false, mod: false }

/**
 * Narrow enough that keyboard events, pointer events and the plain objects of the test all fit.
 * `key` is optional because pointer events have none.
 */
type ModifierEvent = Pick<MouseEvent, "shiftKey" | "altKey" | "metaKey" | "ctrlKey"> & { type: string; key?: string }

/** What is held after an event. A modifier's own key decides about itself, whatever the flags say. */
export function modifiersAfter(event: ModifierEvent, isMac = IS_MAC): Modifiers {
  // Starts from the flags. On a Mac the Ctrl key leaves `mod` false, and elsewhere the Meta key
  // does.
  const held: Modifiers = { shift: event.shiftKey, alt: event.altKey, mod: isMac ? event.metaKey : event.ctrlKey }
  const isDown = event.type === "keydown"
  // For pointer events the flags are the whole answer; the corrections below need a key that went
  // down or up.
  if (!isDown && event.type !== "keyup") return held
  if (event.key === "Shift") held.shift = isDown
  // AltGraph counts as Alt, since some keyboard layouts report the right Alt key under that name.
  if (event.key === "Alt" || event.key === "AltGraph") held.alt = isDown
  if (event.key === (isMac ? "Meta" : "Control")) held.mod = isDown
  return held
}

/** What the window is doing beside editing. */
type HintPlace = "editor" | "export" | "publish" | "text"

/**
 * Just the tool is required; statusHint fills in the rest, with snapping on and the place
 * "editor".
 */
interface Situation {
  tool: string
  spaceHand?: boolean
  held?: Modifiers
  isMac?: boolean
  isSnapping?: boolean
  place?: HintPlace
}

/**
 * Decides by place first: export, publish and text return a fixed sentence, whatever tool or key
 * is held. In the editor the tool and the held keys choose the sentence.
 */
export function statusHint({
  tool,
  spaceHand = false,
  held = NO_MODIFIERS,
  isMac = IS_MAC,
  isSnapping = true,
  place = "editor",
}: Situation): string {
  const [alt, mod] = isMac ? ["Opt", "Cmd"] : ["Alt", "Ctrl"]
  if (place === "export") {
    return "Choose the settings on the right, then Export. Exports run in the background while you keep editing."
  }
  if (place === "publish") {
    return "Fill in the details on the right, then Publish. The upload runs in the background while you keep editing."
  }
  if (place === "text") {
    return `Enter starts a new line. ${mod}+Enter, Esc or a click outside the text finishes; the typing is kept.`
  }
  // The space bar lends the hand to any tool. The razor with space held reads the hand's sentence,
  // and as the hand has no rows in HELD, modifiers do not change it.
  const used = spaceHand ? "hand" : tool
  const snapping = `turns snapping ${isSnapping ? "off" : "on"}`
  // Extra held keys do not stop a row from matching, so rows with more keys must stand before
  // those with fewer. Alt and Shift with the move tool give the Alt row, which comes first. No
  // match falls back to the tool's own sentence, and an unknown tool gives an empty one.
  const sentence = HELD[used]?.find(([keys]) => keys.every((key) => held[key]))?.[1] ?? TOOLS[used] ?? ""
  // ALT, MOD and SNAP in capitals are placeholders, so a sentence cannot use them as ordinary
  // words. On a Mac with snapping on, "MOD SNAP for the cut." becomes "Cmd turns snapping off for
  // the cut."
  return sentence.replaceAll("ALT", alt).replaceAll("MOD", mod).replaceAll("SNAP", snapping)
}

/** The first row whose keys are all held says it. */
const HELD: Record<string, readonly (readonly [keys: readonly (keyof Modifiers)[], sentence: string])[]> = {
  move: [
    [["mod", "shift"], "MOD+Shift-drag a clip edge to roll the edit."],
    [["mod"], "MOD-drag a clip edge to ripple trim. MOD held also SNAP while moving clips, and adds to a marquee."],
    [["alt"], "ALT-drag one side of a linked clip to move it alone; ALT-click selects it alone."],
    [["shift"], "Shift-click adds a clip to the selection or takes it out; a Shift marquee adds to the selection."],
  ],
  trackForward: [[["shift"], "Shift-click selects on this track only."]],
  trackBackward: [[["shift"], "Shift-click selects on this track only."]],
  razor: [
    [["shift", "mod"], "Shift-click splits all tracks, and MOD SNAP for the cut."],
    [["shift"], "Shift-click splits all tracks at the pointer."],
    [["mod"], "MOD SNAP for the cut."],
  ],
  zoom: [[["alt"], "ALT-click zooms out."]],
}

/**
 * What a tool says while no row of HELD applies. Tools without rows there, such as slip, keep this
 * sentence whatever is held.
 */
const TOOLS: Record<string, string> = {
  move: "Click to select, or click in empty space and drag to marquee select. Use Shift, ALT, and MOD for other options.",
  trackForward: "Click to select all clips to the right in all tracks. Shift-click for a single track.",
  trackBackward: "Click to select all clips to the left in all tracks. Shift-click for a single track.",
  ripple: "Drag an edit point to ripple trim; later clips move to keep the gap closed.",
  roll: "Drag an edit point to roll it: the out of one clip and the in of the next move together.",
  stretch: "Drag an edge to change the clip's speed so it fills the new duration.",
  razor: "Click to split a clip. Shift-click to split all tracks.",
  slip: "Drag a clip to slip its source in/out without moving it.",
  slide: "Drag a clip to slide it between its neighbours.",
  pen: "Click a clip to add a keyframe: volume on an audio clip, opacity on a video clip.",
  rect: "Drag in a scene in the monitor to draw a rectangle.",
  scene: "Drag in the monitor to draw a new scene.",
  hand: "Drag to scroll the timeline, or to pan the monitor.",
  zoom: "Click to zoom in; ALT-click to zoom out.",
  type: "Click in a scene to place text there, or on the timeline to add text at that time.",
}
