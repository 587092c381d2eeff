// The tools beside the timeline, and what each means elsewhere.

const TOOLS = [
  "move",
  "trackForward",
  "trackBackward",
  "ripple",
  "roll",
  "stretch",
  "razor",
  "slip",
  "slide",
  "pen",
  "rect",
  "scene",
  "hand",
  "zoom",
  "type",
] as const

export type Tool = (typeof TOOLS)[number]

export type CanvasTool = Extract<Tool, "move" | "hand" | "rect" | "scene" | "type">

/** What the program monitor does meanwhile: tools that only make sense on the timeline select there. */
export function canvasTool(tool: Tool): CanvasTool {
  return tool === "hand" || tool === "rect" || tool === "scene" || tool === "type" ? tool : "move"
}

export type TrimKind = "trim" | "ripple" | "roll" | "stretch"

/** The trim that a press on the end of a clip starts, with Cmd or Ctrl and with Shift. */
export function trimKind(tool: Tool, mod: boolean, shift: boolean): TrimKind | undefined {
  if (tool === "ripple" || tool === "roll" || tool === "stretch") return tool
  if (tool !== "move" && tool !== "rect" && tool !== "scene") return undefined
  if (!mod) return "trim"
  return shift ? "roll" : "ripple"
}

/** Under any other tool a press on a clip's volume line works on the clip. */
export const adjustsVolume = (tool: Tool) => tool === "move" || tool === "pen"
