import { createEffect, on, onCleanup } from "solid-js"
import { parseAddress } from "../../../../shared/media/src-name"
import { exportShown } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { notify } from "../../ui/toast"
import { sourceOf, sourceVisible } from "./source-monitor"

/** Keeps the Source monitor in step with the project, for as long as the project's page stands. */
export function followProject(project: EditorProject): void {
  const source = sourceOf(project)
  const { item, close, pause } = source

  createEffect(on(project.mount, source.restore))
  createEffect(
    on([item, project.shape, project.mount], ([shown, , mount]) => {
      if (shown?.kind !== "scene" || !mount || project.node(shown.scene)) return
      notify(`The scene ${shown.name} is gone, so the Source monitor closed it.`)
      close()
    }),
  )
  createEffect(
    on(project.library.data, (library) => {
      // Before its first listing a library isn't empty.
      if (!library) return
      const isThere = (path: string) => parseAddress(path) !== null || project.library.asset(path) !== undefined
      const shown = item()
      source.keepFiles(isThere)
      if (!shown || shown.kind === "scene") return
      if (isThere(shown.path)) {
        void source.findFile()
        return
      }
      notify(`${shown.name} left the library, so the Source monitor closed it.`)
      close()
    }),
  )
  // Only one monitor plays, and none that nobody sees.
  createEffect(() => {
    if (project.playing() || exportShown() || !sourceVisible(project)) pause()
  })
  onCleanup(pause)
}
