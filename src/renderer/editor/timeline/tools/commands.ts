import { projectCommands } from "../../commands/command"
import type { Binding } from "../../commands/keys/bindings"
import { TOOLS } from "./tools"

/** Each takes one tool in hand. */
export const TOOL_COMMANDS = projectCommands(
  TOOLS.map(({ id, command, title, words, icon }) => ({
    id: command,
    title,
    words,
    icon,
    menu: "Tools",
    edits: "tools",
    isChecked: ({ tools }) => tools.tool() === id,
    run: ({ tools }) => tools.setTool(id),
  })),
)

export const TOOL_KEYS: readonly Binding[] = TOOLS.flatMap(({ command, keys }) => (keys ? { keys, command } : []))
