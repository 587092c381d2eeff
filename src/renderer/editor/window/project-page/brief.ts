import { createEffect, onCleanup, runWithOwner, untrack } from "solid-js"
import { leftPanel, setLeftPanel, showPanel } from "../../layout/shell"
import { openFileOf } from "../../panels/code/open-file"
import type { EditorProject } from "../../project/editor-project"
import { projectFiles } from "../../project/files"
import type { Picture } from "../../project/picture/picture"
import { createStored } from "../../ui/stored"

/** What a film that began with a topic is to be about. */
const BRIEF_FILE = "brief.md"

export const hasBrief = (project: EditorProject) => projectFiles(project).has(BRIEF_FILE)

export const openBrief = (project: EditorProject) => openFileOf(project).open(BRIEF_FILE)

export function isEmptyFilm(picture: Picture): boolean {
  const shown = picture.scene()
  if (!shown) return true
  picture.follow(shown)
  return shown.nodeChildren().length === 0
}

/** The first time that such a film is opened, its brief shows, and beside it the panel in which its words are written. */
export function showBriefOnce(project: EditorProject): void {
  const isFlag = (value: unknown): value is boolean => typeof value === "boolean"
  const [wasShown, setShown] = createStored(`pelmor:brief-shown:${project.id}`, false, isFlag)
  createEffect(() => {
    if (wasShown() || !hasBrief(project) || !project.picture.mount()) return
    setShown(true)
    untrack(() => {
      if (!isEmptyFilm(project.picture)) return
      const before = leftPanel()
      showPanel("left", "script")
      // Most films have no script.
      runWithOwner(project.owner, () => onCleanup(() => leftPanel() === "script" && setLeftPanel(before)))
      openBrief(project)
    })
  })
}
