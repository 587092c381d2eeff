import { createMemo } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { NARRATION } from "../../../../shared/narration/narration"
import { type NarrationEnd, narrationEnd } from "../../../plan/narration-end"
import type { EditorProject } from "../../project/editor-project"
import type { SourceEdits } from "../../project/edits/source-edits"
import type { Picture } from "../../project/picture/picture"
import { notify } from "../../ui/toast"
import { type BeatView, beatAt, type Placement, placement, type ScriptView, sceneTimeOf } from "./narration-time"

interface NarrationClip {
  scene: SceneNode
  at: Placement
}

/** Where the film plays its narration. */
function narrationClip(picture: Picture, script?: ScriptView): NarrationClip | undefined {
  const meant = script?.meta.scene === undefined ? picture.scene() : meantScene(picture, script)
  for (const scene of [...(meant ? [meant] : []), ...scenesOf(picture)]) {
    for (const node of scene.walk()) {
      const span = isNarration(node) ? picture.sceneSpan(node) : undefined
      if (span) return { scene, at: placement(node.props, span[0]) }
    }
  }
  return undefined
}

const isNarration = ({ tag, props }: SceneNode) => tag === "audio" && props.src === NARRATION

/** When everything begins that plays beside the narration, and where its beats lie among that. */
export function cutsWithNarration(picture: Picture, script?: ScriptView) {
  const found = narrationClip(picture, script)
  if (!found) return undefined
  const cuts = [...found.scene.walk()].flatMap((node) =>
    isNarration(node) ? [] : (picture.sceneSpan(node)?.slice(0, 1) ?? []),
  )
  return { scene: found.scene, cuts, timeOf: (time: number) => sceneTimeOf(found.at, time) }
}

/** How the film ends with its narration, if not well. */
export function endOfNarration(picture: Picture): NarrationEnd | undefined {
  const [shown, spans] = [picture.mount(), picture.spans()]
  return shown && spans ? narrationEnd(shown.media, scenesOf(picture), spans) : undefined
}

/** Where the narration plays, and the way from a beat to its place in the film. */
export function createNarrationClip(
  { picture, playhead, playback, timeline }: EditorProject,
  script: () => ScriptView | undefined,
) {
  const clip = createMemo((): NarrationClip | undefined => {
    picture.shape()
    picture.timing()
    picture.content()
    return narrationClip(picture, script())
  })

  return {
    /** The beat under the playhead. */
    playing: createMemo((): BeatView | undefined => {
      const found = clip()
      const isOnShow = found && found.scene === picture.scene()
      // What begins within a frame is on show with it.
      const time = playhead.time() + 0.99 / picture.fps()
      return isOnShow ? beatAt(script()?.beats ?? [], found.at, time) : undefined
    }),

    /** Moves the playhead to where a beat begins. */
    goTo({ start }: BeatView): void {
      const found = clip()
      if (!found || start === undefined) return
      if (found.scene !== picture.scene()) picture.setSceneId(found.scene.id ?? null)
      const time = sceneTimeOf(found.at, start)
      playback.setTime(time)
      timeline.reveal(time)
    },
  }
}

/** Has the film play the narration from its start; gives the name of the scene. */
export async function placeNarration(
  picture: Picture,
  edits: SourceEdits,
  script?: ScriptView,
): Promise<string | undefined> {
  const scene = meantScene(picture, script) ?? picture.scene()
  if (!scene?.source) {
    notify("Open a scene first, then add the narration to it.", "error")
    return undefined
  }
  const props = { src: NARRATION, start: 0 }
  const insert = { kind: "insert", parent: scene.source, tag: "audio", props, source: "pending:narration" } as const
  const added = await edits.write([insert], undefined, "Add Narration")
  return added && (typeof scene.props.name === "string" ? scene.props.name : "the scene")
}

const scenesOf = (picture: Picture) => picture.mount()?.world.scenes() ?? []

/** The scene that the script names. */
function meantScene(picture: Picture, script?: ScriptView): SceneNode | undefined {
  const name = script?.meta.scene
  return scenesOf(picture).find(({ id, props }) => name !== undefined && (id === name || props.name === name))
}
