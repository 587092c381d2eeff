/*
 * Shows the Source panel in three states: with a video, with a sound and with nothing open.
 */
import { onMount } from "solid-js"
import type { EditorProject } from "../../../project/editor-project"
import { assetItem } from "../source-item"
import { sourceOf } from "../source-monitor"
import { SourcePanel } from "./source-panel"

export const source = (project: EditorProject) => show(project, "shore.mp4")
export const sound = (project: EditorProject) => show(project, "music.wav")
export const empty = (project: EditorProject) => <SourcePanel project={project} width={480} />

function show(project: EditorProject, path: string) {
  // Whatever doesn't end in "wav" is taken for a video, which suits the two paths above.
  const item = assetItem({ kind: path.endsWith("wav") ? "audio" : "video", path })!
  onMount(() => sourceOf(project).open(item))
  return <SourcePanel project={project} width={480} />
}
