import { createEffect, on, onCleanup } from "solid-js"
import type { Library } from "../../../../shared/media/library"
import { parseAddress } from "../../../../shared/media/src-name"
import { exportShown } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { notify } from "../../ui/toast"
import type { MovedFiles } from "./source-item"
import { sourceOf, sourceVisible } from "./source-monitor"

/** Keeps the Source monitor in step with the project, for as long as the project's page stands. */
export function followProject(project: EditorProject): void {
  const source = sourceOf(project)
  const { item, close, pause } = source

  createEffect(on(project.picture.mount, source.restore))
  createEffect(
    on([item, project.picture.shape, project.picture.mount], ([shown, , mount]) => {
      if (shown?.kind !== "scene" || !mount || project.picture.node(shown.scene)) return
      notify(`The scene ${shown.name} is gone, so the Source monitor closed it.`)
      close()
    }),
  )
  createEffect(
    on(project.libraries.own.data, (library, before) => {
      // Before its first listing a library isn't empty.
      if (!library) return
      if (before) source.moveFiles(movedFiles(before, library))
      const isThere = (path: string) => parseAddress(path) !== null || project.libraries.own.asset(path) !== undefined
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
    if (project.playhead.playing() || exportShown() || !sourceVisible(project)) pause()
  })
  onCleanup(pause)
}

/** The same bytes at another path are the same file, whoever moved or renamed it. */
function movedFiles({ assets: before }: Library, { assets: now }: Library): MovedFiles {
  const known = new Set(before.map(({ path }) => path))
  const left = new Set(now.map(({ path }) => path))
  const come = new Map(now.filter(({ path }) => !known.has(path)).map(({ id, path }) => [id, path]))
  const moved = before.filter(({ id, path }) => !left.has(path) && come.has(id))
  return new Map(moved.map(({ id, path }) => [path, come.get(id)!]))
}
