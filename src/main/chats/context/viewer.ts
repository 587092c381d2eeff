/*
 * Puts the state of the editor into three texts: a key for telling whether the view has changed, a
 * sentence for the agent and a short label for the person. All three read the same
 * `ViewerContext`, in which everything but the project may be missing, and each leaves out what
 * isn't there. They differ in precision: the key and the label use tenths of a second, the
 * sentence hundredths.
 */
import type { ViewerContext } from "../../../shared/chat/chat"
import { seenScene } from "../../../shared/chat/scene-in-words"
import { spokenAddress } from "../../../shared/source/address"

// What the person looks at in the editor, as the agent and the transcript have it.

/** Two views with one identity are the same to an agent, which hears of each only once. */
export function viewerIdentity(viewer: ViewerContext): string {
  // Names and labels are left out, so renaming a scene doesn't make a new view. Rounding to tenths
  // hides tiny moves of the playhead: 3.12 and 3.14 both give 3.1.
  const { projectId, sceneId, selection, selected, time, range } = viewer
  const elements = selection?.length ? selection.map(({ source }) => source).join(",") : (selected ?? "")
  const marked = range ? `${range.start.toFixed(1)}-${range.end.toFixed(1)}` : ""
  // Missing parts stay as empty strings so that each keeps its position: project p at 3.1 seconds
  // gives "scene:p:::3.1:".
  return ["scene", projectId, sceneId ?? "", elements, time?.toFixed(1) ?? "", marked].join(":")
}

export function viewerSentence(viewer: ViewerContext, projectDir?: string): string {
  const { projectId, projectName, sceneId, sceneName, time, range, selection = [], selected, selectedLabel } = viewer
  const scene = sceneId ? `scene ${sceneName ? `"${sceneName}" ` : ""}(sceneId "${sceneId}") of ` : ""
  const folder = projectDir ? `, folder ${projectDir}` : ""
  const project = `project ${projectName ? `"${projectName}" ` : ""}(projectId ${projectId}${folder})`
  // Compared with undefined, because a playhead at 0 is a real position and must still be told.
  const playhead = time === undefined ? "" : `, playhead at ${time.toFixed(2)}s`
  const marked = range ? `, marked range ${range.start.toFixed(2)}s to ${range.end.toFixed(2)}s` : ""
  const elements = selection.map(({ source, label }) => `${label} at source ${spokenAddress(source)}`).join(", ")
  const one = selected
    ? `, selected element ${selectedLabel ? `${selectedLabel} ` : ""}at source ${spokenAddress(selected)}`
    : ""
  // The list is used from two elements on; otherwise the wording for a single one applies, which
  // rests on `selected`.
  const chosen = selection.length > 1 ? `, ${selection.length} selected elements: ${elements}` : one
  return `Open in the editor: ${scene}${project}${playhead}${marked}${chosen}. This may or may not be what the message is about.`
}

/** The chip on the person's message. */
export function viewerLabel(viewer: ViewerContext): string {
  const { time, range, selection, selected, selectedLabel } = viewer
  // A marked range says more than the playhead, so it takes its place.
  const moment = range ? `${clockTime(range.start)}-${clockTime(range.end)}` : time === undefined ? "" : clockTime(time)
  const count = selection?.length ?? (selected ? 1 : 0)
  const one = count === 1 ? selection?.[0]?.label || selectedLabel || "1 clip" : ""
  return [seenScene(viewer), moment, count > 1 ? `${count} clips` : one].filter(Boolean).join(" · ")
}

function clockTime(seconds: number): string {
  // Rounds to tenths before splitting off the minutes. 59.96 seconds become 600 tenths and so
  // "1:00.0"; rounding the seconds afterwards would give "0:60.0". Minutes run on past 59, as
  // there are no hours.
  const tenths = Math.round(seconds * 10)
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, "0")}`
}
