import { type ClipEnd, endsToFade, planCrossfades } from "../../cuts/sound/crossfades"
import { type FadeOf, gainFade } from "../../cuts/sound/fades"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import { notify } from "../../ui/toast"
import { selectedClips } from "../selection/selected"
import { writeCuts } from "../write-cuts"
import { pickedOf } from "./picked"

/** Fades the sounds at the ends that are picked or selected, else those at the cut nearest to the playhead. */
export async function crossfade(project: EditorProject, time = project.playhead.time()): Promise<void> {
  const ctx = project.timeline.view()?.model()
  if (!ctx) return
  const picked = pickedOf(project)
    .editPoints()
    .flatMap(({ source, edge }): ClipEnd[] => {
      const clip = ctx.clips.find((each) => each.source === source)
      return clip ? [{ clip, edge }] : []
    })
  const ends = picked.length > 0 ? picked : endsToFade(ctx, selectedClips(project.selection, ctx), time)
  if (ends.length === 0) {
    notify("Select an audio clip, or put the playhead near a cut between sounds, to crossfade.")
    return
  }
  const plan = planCrossfades(ctx, ends, fadesOf(project.picture))
  if (plan.error === undefined && plan.edits.length === 0) notify("Those clips already have that crossfade.")
  else await writeCuts(project, plan, "Apply audio crossfade")
}

/** Reads the fades of the scene on show. */
export function fadesOf(picture: Picture): FadeOf {
  return (clip, phase) => {
    const element = clip.source === undefined ? undefined : picture.node(clip.source)
    const fade = element && gainFade(element, phase)
    return fade && { source: fade.node.source, duration: fade.duration }
  }
}
