/*
 * Chooses the player for what the monitor shows and ties it back to the monitor: new frames bump
 * it, failures are reported to it. A scene opens from the project, while anything else needs its
 * file first.
 */
import type { EditorProject } from "../../../project/editor-project"
import type { SourceMonitor } from "../source-monitor"
import { openSound, openStill, openVideo } from "./file-players"
import type { Player } from "./player"
import { openScene } from "./scene-player"

const FILE_PLAYERS = { video: openVideo, audio: openSound, image: openStill }

/** Opens what the monitor shows; nothing while its file is still looked for. */
export function openPlayer(project: EditorProject, { item, file, fail, bump }: SourceMonitor): Player | undefined {
  const shown = item()
  if (!shown) return undefined
  let hasFailed = false
  const owner = {
    onFrame: bump,
    // A player may fail again and again, but only the first failure is reported.
    onFail(reason?: string) {
      if (!hasFailed) fail(reason)
      hasFailed = true
    },
  }
  if (shown.kind === "scene") return openScene(project, shown.scene, owner)
  const found = file()
  return found && FILE_PLAYERS[shown.kind](found, owner)
}
