import { type Accessor, createMemo, createSignal } from "solid-js"
import { type SceneNode, sceneOf } from "../../../../runtime/scene/node"
import { type SceneRate, sceneRate, statedRate } from "../../../../runtime/timing/frame-rate"
import * as sceneClock from "../../../../runtime/timing/scene-clock"
import type { Spans } from "../../../../runtime/timing/spans"
import { exactRate } from "../../../../shared/frame-rate"
import { clamp } from "../../../../shared/numbers"
import { snapToFrame } from "../../../../shared/time"
import { workArea } from "../../../../shared/work-area"
import type { BrowserMedia } from "../../../host/media/browser-media"
import type { Mount } from "../../../host/mount"
import type { Playhead } from "../playback/playhead"
import { type Changes, createChanges } from "./changes"

export type PreviewMount = Pick<
  Mount<BrowserMedia>,
  "world" | "host" | "media" | "overrides" | "spans" | "run" | "setPlayback" | "destroy"
>

/** What of the open project is on show: its running build, the scene that was chosen, and when everything in it plays. */
export interface Picture extends Changes {
  /** The running composition; another one with each build. */
  mount: Accessor<PreviewMount | null>
  sceneId: Accessor<string | null>
  setSceneId(id: string | null): void
  /** The scene on show. Whoever shows its props follows it, too. */
  scene: Accessor<SceneNode | undefined>
  /** Seconds of the scene on show. */
  duration: Accessor<number>
  /** Frames a second of the scene on show, exact: 30000/1001 for 29.97. */
  fps: Accessor<number>
  workarea: Accessor<readonly [start: number, end: number]>
  /** When everything plays. The same object for as long as nothing moves in time. */
  spans(): Spans | undefined
  /** Where a scene's frame rate comes from. */
  sceneRateOf(scene: SceneNode): SceneRate
  sceneFps(scene: SceneNode): number
  /** The time of the nearest frame. */
  snap(time: number): number

  /** The node that stands at an address now. */
  node(source: string): SceneNode | undefined
  sceneOf(node: SceneNode): SceneNode | undefined
  /** The second of its source that a node is at, which keyframes go by. */
  localTime(node: SceneNode, at?: number): number
  /** When, in its scene, a node is at that second of its source. */
  sceneTimeOfLocal(node: SceneNode, local: number): number | undefined
  /** Where a node lies in its scene. */
  sceneSpan(node: SceneNode): [start: number, end: number] | undefined
  /** What is certain of that, as its file can be missing. */
  sureSpan(node: SceneNode): [start: number, end: number] | undefined
  /** When, in its scene, a node can be seen or heard. */
  playedSpan(node: SceneNode): readonly [start: number, end: number] | undefined
  /** The playhead on the clock of a node's keyframes. Before and behind its clip it is on the nearest frame. */
  playheadOn(node: SceneNode, time?: number): { local: number; tolerance: number }
}

export function createPicture({ time }: Pick<Playhead, "time">) {
  const [mount, setMount] = createSignal<PreviewMount | null>(null, { equals: false })
  const [sceneId, setSceneId] = createSignal<string | null>(null)
  const { tell, ...changes } = createChanges()

  const scene = createMemo(() => {
    changes.shape()
    const world = mount()?.world
    const scenes = world?.scenes() ?? []
    return scenes.find(({ id }) => id === sceneId()) ?? world?.activeScene() ?? scenes[0]
  })
  const spans = () => mount()?.spans()
  const duration = createMemo(() => {
    changes.timing()
    const shown = scene()
    return (shown && spans()?.sceneDuration.get(shown)) ?? 0
  })
  const sceneRateOf = (scene: SceneNode): SceneRate => sceneRate(scene, spans(), mount()?.media)
  // A rate that is stated spares a look at all footage, with every step of a drag.
  const sceneFps = (scene: SceneNode): number => exactRate(statedRate(scene) ?? sceneRateOf(scene).fps).value
  const fps = createMemo(() => {
    changes.timing()
    const shown = scene()
    return shown ? sceneFps(shown) : 30
  })
  const workarea = createMemo(
    () => {
      changes.content()
      return workArea(scene()?.props.workarea, duration(), fps())
    },
    undefined,
    { equals: (a, b) => a[0] === b[0] && a[1] === b[1] },
  )

  const localTime = (node: SceneNode, at = time()): number => {
    const known = spans()
    return known ? sceneClock.localTime(known, node, at) : 0
  }
  const playedSpan = (node: SceneNode) => {
    changes.timing()
    const known = spans()
    return known && sceneClock.playedSpan(known, node)
  }

  return {
    ...changes,
    mount,
    /** Puts another composition on show. */
    setMount(next: PreviewMount): void {
      setMount(next)
      tell(next)
    },
    /** Wakes whoever reads what changed since it was last told: while the film plays, that happens seldom by itself. */
    tellChanges(): void {
      const shown = mount()
      if (shown) tell(shown)
    },
    sceneId,
    setSceneId,
    scene,
    duration,
    fps,
    workarea,
    spans,
    sceneRateOf,
    sceneFps,
    snap: (at: number) => snapToFrame(at, fps()),
    node: (source: string) => mount()?.world.bySource(source),
    sceneOf,
    localTime,
    sceneTimeOfLocal(node: SceneNode, local: number): number | undefined {
      const known = spans()
      return known && sceneClock.sceneTimeOfLocal(known, node, local)
    },
    sceneSpan(node: SceneNode): [start: number, end: number] | undefined {
      const known = spans()
      return known && sceneClock.sceneSpan(known, node)
    },
    sureSpan(node: SceneNode): [start: number, end: number] | undefined {
      const known = spans()
      return known && sceneClock.sureSpan(known, node)
    },
    playedSpan,
    playheadOn(node: SceneNode, given = time()) {
      const frame = 1 / fps()
      const [start, end] = playedSpan(node) ?? [0, 0]
      const at = clamp(given, start, Math.max(start, end - frame))
      return { local: localTime(node, at), tolerance: frame / 2 }
    },
  }
}
