import type { EditorProject } from "../project/editor-project"

/** Space plays and pauses; Ctrl or Cmd with Z goes back through history, with Shift forward. */
export function pressed(event: KeyboardEvent, project: EditorProject): void {
  if (event.target instanceof HTMLInputElement && event.target.type === "text") return
  const isHistory = event.key.toLowerCase() === "z" && (event.ctrlKey || event.metaKey) && !event.altKey
  const isSpace = event.key === " " && !event.ctrlKey && !event.metaKey && !event.altKey
  if (!isHistory && !isSpace) return
  // A focused button would take the space as a press of its own.
  event.preventDefault()
  event.stopPropagation()
  if (isHistory) void project.undo(event.shiftKey)
  else if (!event.repeat) project.toggle()
}
