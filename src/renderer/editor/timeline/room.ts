/*
 * Joins the tool and timeline commands with their keys into one room. The zoom keys are marked to
 * repeat, and the fit key applies only while the workplace is the timeline.
 */
import type { Room } from "../commands/room"
import { TIMELINE_COMMANDS } from "./commands"
import { TOOL_COMMANDS, TOOL_KEYS } from "./tools/commands"

export const TIMELINE: Room = {
  commands: [...TOOL_COMMANDS, ...TIMELINE_COMMANDS],
  keys: [
    { keys: ["=", "!mod"], command: "timeline.zoomIn", repeat: true },
    { keys: ["+", "!mod"], command: "timeline.zoomIn", repeat: true },
    { keys: ["-", "!mod"], command: "timeline.zoomOut", repeat: true },
    { keys: ["\\"], command: "timeline.zoomFit", when: ({ workplace }) => workplace.place() === "timeline" },
    { keys: ["s", "!mod"], command: "timeline.snap" },
    ...TOOL_KEYS,
  ],
}
