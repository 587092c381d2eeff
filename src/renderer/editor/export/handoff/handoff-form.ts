/*
 * Holds what handing over a scene needs: a format, a path and how the last try went. Forms are
 * looked up by project and scene id. The path follows from the format and from what the person
 * chose, or from the names of project and scene until then. `start` sends both to the main process
 * and ends with either `saved` or `error` set.
 */
import { type Accessor, createSignal } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { HandoffFormat, HandoffResult } from "../../../../shared/handoff/format"
import type { EditorProject } from "../../project/editor-project"
import { errText } from "../../ui/toast"
import { defaultStem, fileName, withExtension, withoutExtension } from "../file-path"
import { createKeptForms } from "../kept-forms"

/** How a scene is handed to another program without being rendered: as captions, or as its cut. */
export interface HandoffForm {
  format: Accessor<HandoffFormat>
  path: Accessor<string>
  isBusy: Accessor<boolean>
  error: Accessor<string | null>
  /** What was written last. */
  saved: Accessor<HandoffResult | null>
  setFormat(format: HandoffFormat): void
  setPath(path: string): void
  choosePath(): Promise<void>
  start(): Promise<void>
}

const kept = createKeptForms<HandoffForm>()

export const handoffFormOf = (project: EditorProject, scene: SceneNode): HandoffForm =>
  kept(project, scene.id ?? "", () => createHandoffForm(project, scene))

function createHandoffForm({ id, main, info }: EditorProject, scene: SceneNode): HandoffForm {
  const sceneId = scene.id ?? ""
  // Looked at once, when the form is made; captions added later don't change the format.
  const hasCaptions = [...scene.walk()].some(({ tag }) => tag === "captions")
  const [format, changeFormat] = createSignal<HandoffFormat>(hasCaptions ? "srt" : "fcpxml")
  /** What the person typed or picked; another format changes only its extension. */
  const [chosen, setChosen] = createSignal<string>()
  const [isBusy, setBusy] = createSignal(false)
  const [error, setError] = createSignal<string | null>(null)
  const [saved, setSaved] = createSignal<HandoffResult | null>(null)

  const path = () =>
    chosen() === undefined
      ? `${defaultStem(info()?.dir ?? "", info()?.name ?? "project", String(scene.props.name || sceneId))}.${format()}`
      : withExtension(chosen()!, format())

  function setPath(next: string): void {
    // Blank text is ignored, so the form keeps the path it had.
    if (next.trim()) setChosen(next)
  }

  return {
    format,
    path,
    isBusy,
    error,
    saved,
    setFormat(next) {
      changeFormat(next)
      // The last result belonged to the former format.
      setSaved(null)
      setError(null)
    },
    setPath,
    async choosePath() {
      const name = withoutExtension(fileName(path())) || sceneId
      // A dialog that fails counts as nothing picked, and the path stays.
      const picked = await main.invoke("project:export-dialog", id, name, format()).catch(() => null)
      if (picked) setPath(picked)
    },
    async start() {
      // A second call while the first is still writing does nothing.
      if (isBusy()) return
      setBusy(true)
      setError(null)
      setSaved(null)
      try {
        setSaved(await main.invoke("project:handoff", id, sceneId, format(), path()))
      } catch (failure) {
        setError(errText(failure))
      } finally {
        setBusy(false)
      }
    },
  }
}
