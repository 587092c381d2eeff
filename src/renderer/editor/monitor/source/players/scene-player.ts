// A scene of the project on a clock of its own. Its code reads the time, so it runs once more than on the Program monitor.

import { drawScene } from "../../../../../runtime/draw/draw-scene"
import { frameSize } from "../../../../../runtime/scene/frame-size"
import { shownFrame } from "../../../../../shared/frame-rate"
import type { EditorProject } from "../../../project/editor-project"
import { completePicture } from "../../../project/picture/complete-picture"
import type { PreviewMount } from "../../../project/picture/picture"
import { errText } from "../../../ui/toast"
import type { Player, PlayerOwner } from "./player"

export function openScene(project: EditorProject, source: string, { onFrame, onFail }: PlayerOwner): Player {
  let shown: PreviewMount | undefined
  let newest = 0
  let time = 0
  let rate = 0

  /** Shows the project as it is built now. Until that is there, and when it can't be, the last build stays. */
  async function load(): Promise<void> {
    const turn = ++newest
    const isCurrent = () => turn === newest
    let next: PreviewMount | undefined
    try {
      const build = await project.main.invoke("project:compile", project.id)
      if (!isCurrent() || (build.code === undefined && shown)) return
      next = project.build.openMount({}, onFrame)
      next.host.setTime(time)
      await next.run(build)
      const scene = next.world.bySource(source)
      if (shown) next.media.follow(shown.media, shown.world.root, next.world.root)
      if (shown && scene) await completePicture(next, scene, () => time)
      if (!isCurrent()) next.destroy()
      else show(next)
    } catch (error) {
      next?.destroy()
      if (isCurrent()) onFail(errText(error))
    }
  }

  function show(next: PreviewMount): void {
    next.media.takeOver()
    shown?.destroy()
    shown = next
    next.host.setTime(time)
    next.setPlayback(rate !== 0, rate)
    onFrame()
  }

  /** At the frame's own time, as on the Program monitor. The scene may have another rate than the one on the timeline. */
  function frameStart(at: number): number {
    const scene = project.picture.node(source)
    const fps = scene && project.picture.sceneFps(scene)
    return fps ? shownFrame(at, fps) / fps : at
  }

  function go(at: number, speed: number): void {
    const to = frameStart(at)
    if (speed !== rate) shown?.setPlayback(speed !== 0, speed)
    else if (to === time) return
    shown?.host.setDelta(speed === 0 ? 0 : Math.abs(to - time))
    shown?.host.setTime(to)
    time = to
    rate = speed
  }

  void load()
  const stopListening = project.build.onMounted(() => void load())
  return {
    stand(to) {
      go(to, 0)
      shown?.media.pauseAll()
    },
    play(to, speed) {
      go(to, speed)
      const scene = shown?.world.bySource(source)
      if (shown && scene) shown.media.syncAudio(scene, to, shown.spans(), speed === 1, () => "")
    },
    paint(ctx) {
      const scene = shown?.world.bySource(source)
      if (!shown || !scene) return
      const scale = ctx.canvas.width / frameSize(scene).width
      drawScene(ctx, scene, time, { media: shown.media, spans: shown.spans(), scale })
    },
    close() {
      newest++
      stopListening()
      shown?.destroy()
    },
  }
}
