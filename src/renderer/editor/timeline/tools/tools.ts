// The tools beside the timeline: one table for their strip, their commands and their keys.

import type { Keys } from "../../commands/keys/match"
import type { Tool } from "../../lanes/tools"
import type { IconName } from "../../ui/icon"
import { TOOL_GAP, TOOL_SIZE } from "../view/sizes"

export interface ToolDef {
  id: Tool
  /** The command that takes it in hand. */
  command: string
  title: string
  /** What people want who don't know its name. */
  words?: string
  icon: IconName
  keys?: Keys
}

export const TOOLS: readonly ToolDef[] = [
  { id: "move", command: "tool.select", title: "Selection Tool", icon: "cursor", keys: ["v", "!mod"] },
  {
    id: "trackForward",
    command: "tool.trackForward",
    title: "Track Select Forward Tool",
    icon: "trackForward",
    keys: ["a", "!mod", "!shift"],
  },
  {
    id: "trackBackward",
    command: "tool.trackBackward",
    title: "Track Select Backward Tool",
    icon: "trackBackward",
    keys: ["a", "!mod", "shift"],
  },
  { id: "ripple", command: "tool.ripple", title: "Ripple Edit Tool", icon: "ripple", keys: ["b", "!mod"] },
  { id: "roll", command: "tool.roll", title: "Rolling Edit Tool", icon: "roll", keys: ["n", "!mod"] },
  {
    id: "stretch",
    command: "tool.stretch",
    title: "Rate Stretch Tool",
    words: "speed slow fast motion",
    icon: "stretch",
    keys: ["r", "!mod"],
  },
  { id: "razor", command: "tool.razor", title: "Razor Tool", words: "cut split", icon: "razor", keys: ["c", "!mod"] },
  { id: "slip", command: "tool.slip", title: "Slip Tool", icon: "slip", keys: ["y", "!mod"] },
  { id: "slide", command: "tool.slide", title: "Slide Tool", icon: "slide", keys: ["u", "!mod"] },
  { id: "pen", command: "tool.pen", title: "Pen Tool", icon: "pen", keys: ["p", "!mod"] },
  { id: "rect", command: "tool.rect", title: "Rectangle Tool", words: "shape box", icon: "square" },
  { id: "scene", command: "tool.scene", title: "Scene Tool", icon: "frame", keys: ["f", "!mod"] },
  { id: "hand", command: "tool.hand", title: "Hand Tool", icon: "hand", keys: ["h", "!mod"] },
  { id: "zoom", command: "tool.zoom", title: "Zoom Tool", icon: "zoom", keys: ["z", "!mod"] },
  {
    id: "type",
    command: "tool.type",
    title: "Type Tool",
    words: "text title write",
    icon: "type",
    keys: ["t", "!mod", "!shift"],
  },
]

/** Tools that share a button of the strip. */
export const TOOL_GROUPS: readonly (readonly Tool[])[] = [
  ["move"],
  ["trackForward", "trackBackward"],
  ["ripple", "roll", "stretch"],
  ["razor"],
  ["slip", "slide"],
  ["pen", "rect", "scene"],
  ["hand", "zoom"],
  ["type"],
]

export const toolDef = (id: Tool): ToolDef => TOOLS.find((tool) => tool.id === id)!

/** Above and below the buttons. */
const PADDING = 4

/** The columns that it takes to keep every button in reach. */
export function toolColumns(height: number): number {
  if (height === 0) return 1
  const fit = Math.max(1, Math.floor((height - 2 * PADDING + TOOL_GAP) / (TOOL_SIZE + TOOL_GAP)))
  return Math.ceil(TOOL_GROUPS.length / fit)
}

/** The tool that a group's button shows. */
export const groupTool = (group: readonly Tool[], current: Tool): Tool =>
  group.includes(current) ? current : group[0]!
