// What the main process wants to know of a scene without any picture.

import { frameSize } from "../../../runtime/scene/frame-size"
import { CutPart, frameRateOf, isCut, sceneOf } from "../../../runtime/scene/node"
import { clockAround, holdersOf, sceneSpan } from "../../../runtime/timing/scene-clock"
import { syncTarget } from "../../../runtime/timing/sync"
import type { OfflineMedia } from "../../../shared/export/offline"
import type { HandoffPlan } from "../../../shared/handoff/plan"
import { round } from "../../../shared/numbers"
import type { Address } from "../../../shared/source/edits"
import { FPS } from "../../../shared/time"
import type { ClipSurroundings, FilmOrder, SceneRequest, SceneSound, SpokenScene } from "../../../shared/worker/films"
import { filesBelow } from "../../host/media/named-files"
import { sourceKey } from "../../host/media/source-key"
import { audioPlan, missesSound } from "../../plan/audio-plan"
import { handoffClips } from "../../plan/handoff-plan"
import {
  type ExactMount,
  lengthOf,
  rateOf,
  SOON_MS,
  settleCaptions,
  settleData,
  withMount,
  workAreaOf,
} from "../exact-frame"
import { coveredSpan, missingIn, requiredSpan } from "./covered"

/** The media that an export would miss. */
export function exportCheck({ id, range, ...film }: SceneRequest): Promise<{ offline: OfflineMedia[] }> {
  return withMount(film, async (mount) => {
    // The order counts: the scene is looked up once the data has settled, and `missingIn` is
    // handed nothing by `inspect`, so it relies on what the awaited steps have left in the mount.
    await settleData(mount, SOON_MS)
    const scene = mount.scene(id)
    await settleCaptions(mount, scene, SOON_MS)
    await mount.media.inspect(scene)
    return { offline: missingIn(mount, scene, coveredSpan(mount, scene, range)) }
  })
}

/** The files that the scene names, in whatever part of it. */
export function sceneFiles({ id, ...film }: SceneRequest): Promise<string[]> {
  return withMount(film, async (mount) => {
    // Duplicates are dropped after `sourceKey`, not before: two spellings of `src` with the same
    // key give one entry.
    return [...new Set(filesBelow(mount.scene(id)).map(({ src }) => sourceKey(src)))]
  })
}

/** The other scenes that draw what is written at an address. */
export function drawnElsewhere({ id, source, ...film }: SceneRequest & { source: Address }): Promise<string[]> {
  return withMount(film, async (mount) => {
    const own = mount.scene(id)
    // Several nodes in one scene count once, as the set holds the scenes themselves.
    const scenes = new Set(mount.world.drawnBy(source).map(sceneOf))
    // Nodes outside any scene and the asking scene fall away. Two scenes without an id both stay,
    // so "another scene" can appear twice.
    return Array.from(scenes).flatMap((scene) => (scene && scene !== own ? (scene.id ?? "another scene") : []))
  })
}

/** What plays in the scene of a clip. */
export function clipSurroundings({ id, ...film }: FilmOrder & { id: string }): Promise<ClipSurroundings> {
  return withMount(film, async (mount) => {
    const clip = mount.world.find(id)
    const scene = sceneOf(clip)
    // Without a scene there is nothing to measure against, so the answer is neutral: normal speed
    // from second 0, with no neighbours.
    if (!scene) return { fps: FPS, start: 0, speed: 1, beside: [], synced: [] }
    await mount.media.inspect(scene)
    const spans = mount.spans()
    const holders = holdersOf(clip)
    const rows = [scene, ...holders].flatMap((holder) => holder.nodeChildren())
    // A part of a cut is replaced by the cut itself, and the set keeps a cut with three parts from
    // being listed three times.
    const beside = new Set(rows.map((row) => (row instanceof CutPart ? row.cut : row)))
    // The holders go too, since each may itself be a child in the rows gathered above.
    for (const node of [clip, ...holders]) beside.delete(node)
    // The clip itself counts if it has `syncTo` and is no cut; any other node counts only if its
    // sync target is this clip.
    const synced = [...scene.walk()].filter(
      (node) => node.props.syncTo != null && (node === clip ? !isCut(clip) : syncTarget(node) === clip),
    )
    // The clip's speed is its rate without the scale of the clock around it: a rate of 3 under a
    // scale of 1.5 gives 2. A clip without a span counts as rate 1, starting at 0.
    return {
      fps: frameRateOf(clip),
      start: sceneSpan(spans, clip)?.[0] ?? 0,
      speed: (spans.get(clip)?.rate ?? 1) / clockAround(spans, clip).scale,
      beside: Array.from(beside).flatMap((node) => {
        const { source, props } = node
        const start = sceneSpan(spans, node)?.[0]
        // Nodes that follow or sync to something else are left out. One synced to this clip stays,
        // so it can be in both `beside` and `synced`.
        const goesAlong = Boolean(props.follow || props.syncTo) && !synced.includes(node)
        // Compared with `undefined`, because a start of 0 is valid and must be kept.
        return source === undefined || start === undefined || goesAlong ? [] : { source, start }
      }),
      synced: synced.flatMap((node) => {
        // This start comes straight from the node's span, not through `sceneSpan` as in `beside`.
        const start = spans.get(node)?.start
        return node.source === undefined || start === undefined ? [] : { source: node.source, start: round(start) }
      }),
    }
  })
}

/** The sound of the scene's work area. */
export const scenePlan = (request: SceneRequest): Promise<SceneSound> => soundOf(request, workAreaOf)

/** The sound of the whole scene. */
export const sceneSound = (request: SceneRequest): Promise<SceneSound> =>
  soundOf(request, (scene, spans) => [0, lengthOf(scene, spans)])

/** What is heard in each scene whose captions show what it says. */
export function spokenScenes(film: FilmOrder): Promise<Record<string, SpokenScene>> {
  const work = async (mount: ExactMount) => {
    await settleCaptions(mount, mount.world.root, 0)
    const spans = mount.spans()
    // Captions with a `src` of their own don't make their scene count as spoken.
    const captions = mount.world.byTag("captions").filter(({ props }) => !props.src)
    return Object.fromEntries(
      Array.from(new Set(captions.map(sceneOf))).flatMap((scene): [string, SpokenScene][] => {
        // The answer is keyed by scene id, so a scene without one can't be in it.
        if (scene?.id === undefined) return []
        const window = [0, lengthOf(scene, spans)] as const
        const clips = audioPlan(mount.media, scene, spans, window)
        return [[scene.id, { clips, isWhole: !missesSound(mount.media, scene, spans, window) }]]
      }),
    )
  }
  // Their words wait for this.
  return withMount(film, work, { hasWords: false })
}

function soundOf({ id, ...film }: SceneRequest, windowOf: typeof workAreaOf): Promise<SceneSound> {
  return withMount(film, async (mount) => {
    const scene = mount.scene(id)
    await settleCaptions(mount, scene, 0)
    const spans = mount.spans()
    // The clips are planned for the same window that is reported: one from 2 to 7 gives a start of
    // 2 and a duration of 5.
    const [start, end] = windowOf(scene, spans)
    return { clips: audioPlan(mount.media, scene, spans, [start, end]), start, duration: end - start }
  })
}

/** The scene as caption files and timelines of other editors take it. */
export function handoffPlan({ id, range, ...film }: SceneRequest): Promise<HandoffPlan> {
  return withMount(film, async (mount) => {
    const scene = mount.scene(id)
    await settleCaptions(mount, scene, Infinity)
    const window = requiredSpan(mount, scene, id, range)
    // Taken after the captions have settled and shared by the frame rate and the clips, so both
    // rest on the same timing.
    const spans = mount.spans()
    const frame = frameSize(scene)
    const { name } = scene.props
    // An empty or non-text name falls back to the id. Properties are evaluated in the order
    // written, so `playedFiles` is asked only after `handoffClips` has worked with the same media.
    return {
      scene: {
        id,
        name: typeof name === "string" && name ? name : id,
        ...frame,
        fps: rateOf(mount, scene, spans),
        duration: window[1] - window[0],
      },
      ...handoffClips(mount.media, scene, spans, window, frame),
      plays: mount.media.playedFiles(),
    }
  })
}
