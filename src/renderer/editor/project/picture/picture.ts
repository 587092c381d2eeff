import { createSignal } from "solid-js"
import { type SceneNode, sceneOf } from "../../../../runtime/scene/node"
import { type SceneRate, sceneRate } from "../../../../runtime/timing/frame-rate"
import { exactRate } from "../../../../shared/frame-rate"
import { workArea } from "../../../../shared/work-area"
import type { BrowserMedia } from "../../../host/media/browser-media"
import type { Mount } from "../../../host/mount"
import type { Playhead } from "../playback/playhead"
import * as sceneTime from "./scene-time"

export type PreviewMount = Pick<
  Mount<BrowserMedia>,
  "world" | "host" | "media" | "spans" | "run" | "setPlayback" | "destroy"
>

export type Picture = ReturnType<typeof createPicture>

/** What of the open project is on show: its running build, the scene that was chosen, and when everything in it plays. */
export function createPicture({ time, tick }: Pick<Playhead, "time" | "tick">) {
  const [mount, setMount] = createSignal<PreviewMount | null>(null, { equals: false })
  const [sceneId, setSceneId] = createSignal<string | null>(null)

  function scene(): SceneNode | undefined {
    const world = mount()?.world
    const scenes = world?.scenes() ?? []
    return scenes.find(({ id }) => id === sceneId()) ?? world?.activeScene() ?? scenes[0]
  }

  const spans = () => mount()?.spans()

  /** The length of the scene in seconds. It changes with a file that has just been probed, too. */
  function duration(): number {
    tick()
    const shown = scene()
    return (shown && spans()?.sceneDuration.get(shown)) ?? 0
  }

  /** Where the scene's frame rate comes from. */
  const sceneRateOf = (scene: SceneNode): SceneRate => sceneRate(scene, spans(), mount()?.media)
  const sceneFps = (scene: SceneNode): number => exactRate(sceneRateOf(scene).fps).value

  function fps(): number {
    const shown = scene()
    return shown ? sceneFps(shown) : 30
  }

  return {
    mount,
    setMount,
    sceneId,
    setSceneId,
    scene,
    spans,
    duration,
    sceneRateOf,
    sceneFps,
    fps,
    /** The time of the nearest frame. */
    snap: (time: number) => Math.round(time * fps()) / fps(),
    workarea: () => workArea(scene()?.props.workarea, duration()),

    /** The node that stands at an address now. */
    node: (source: string) => mount()?.world.bySource(source),
    sceneOf,
    parentTime(node: SceneNode, at = time()): number {
      const known = spans()
      return known ? sceneTime.parentTime(known, node, at) : at
    },
    localTime(node: SceneNode, at = time()): number {
      const known = spans()
      return known ? sceneTime.localTime(known, node, at) : 0
    },
    sceneTimeOfLocal(node: SceneNode, local: number): number | undefined {
      const known = spans()
      return known && sceneTime.sceneTimeOfLocal(known, node, local)
    },
    sceneSpan(node: SceneNode): [start: number, end: number] | undefined {
      const known = spans()
      return known && sceneTime.sceneSpan(known, node)
    },
  }
}
