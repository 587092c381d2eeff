// A video and its sound are one element until they are unlinked. Other clips are linked to be selected together.

import type { SceneNode } from "../../../../runtime/scene/node"
import type { Edit, SetEdit } from "../../../../shared/source/edits"
import { blocked, LOCK_HINT, LOOP_HINT, SYNC_HINT } from "../../cuts/plan/plan"
import { addLink, dropLink, type Links, linkedWith } from "../../cuts/sound/links"
import { canMerge, planMerge, planUnlinks, wholeClip } from "../../cuts/sound/unlink"
import { type Clip, keyOf, type TracksView } from "../../lanes/tracks"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import type { TimelineLink } from "../../project/view/timeline-link"
import { notify } from "../../ui/toast"
import { selectedWholes, unlocked } from "../selection/selected"

/** Whether one of the selected clips is linked: to its own sound, or to other clips. */
export function canUnlink({ view, selection, timeline }: EditorProject): boolean {
  const { links } = view.tracks()
  const selected = selectedWholes(selection)
  return selected.some(({ source }) => linkedWith(links, source!).length > 1) || sounding(timeline, selected).length > 0
}

export const toggleLink = (project: EditorProject) => (canUnlink(project) ? unlink(project) : link(project))

async function unlink(project: EditorProject): Promise<void> {
  const timeline = project.timeline.view()
  const scene = project.picture.scene()?.source
  if (!timeline || !scene) return
  const nodes = unlocked(project.timeline, selectedWholes(project.selection))
  const videos = sounding(project.timeline, nodes)
  if (isRefused(project, videos)) return
  const view = project.view.tracks()
  const { edits, sounds, placed } = planUnlinks(videos, timeline.tracks(), view.placed)
  const sources = nodes.map(({ source }) => source!)
  const links = dropLink(view.links, sources)
  const isLinked = view.links?.some((group) => group.some((source) => sources.includes(source))) ?? false
  if (edits.length === 0) {
    if (isLinked) await writeLinks(project, scene, links, "Unlink")
    return
  }
  const tracks = { ...view, links, placed }
  if (await project.edits.write([...edits, setTracks(scene, tracks)], undefined, "Unlink")) {
    project.selection.set([...sources, ...sounds])
  }
}

/** Shows the groups before they are written, as no build follows. */
async function writeLinks({ view, edits }: EditorProject, scene: string, links: Links, label: string): Promise<void> {
  const before = view.tracks().links
  const tracks = view.stageTracks({ links })
  if (!(await edits.write([setTracks(scene, tracks)], undefined, label))) view.stageTracks({ links: before })
}

async function link(project: EditorProject): Promise<void> {
  const scene = project.picture.scene()?.source
  if (!scene) return
  const nodes = selectedWholes(project.selection)
  if (nodes.length < 2) {
    notify("Select two or more clips to link.")
    return
  }
  if (nodes.some(project.timeline.isLocked)) {
    notify(LOCK_HINT, "error")
    return
  }
  const pair = apart(project.picture, nodes)
  if (pair) {
    await project.edits.write(planMerge(...pair), undefined, "Link")
    return
  }
  const links = addLink(
    project.view.tracks().links,
    nodes.map(({ source }) => source!),
  )
  await writeLinks(project, scene, links, "Link")
}

/** The one video and its sound that are selected, if nothing else is and they still play the same. */
function apart(picture: Picture, nodes: readonly SceneNode[]): [video: SceneNode, audio: SceneNode] | undefined {
  const elements = [...new Set(nodes.map(wholeClip))]
  const video = elements.find(({ tag, props }) => tag === "video" && props.muted)
  const audio = elements.find(({ tag }) => tag === "audio")
  if (elements.length !== 2 || !video || !audio) return undefined
  return canMerge(video, audio, (node) => picture.spans()?.get(node)) ? [video, audio] : undefined
}

/** One side of a video with sound goes away from the other, by so many seconds of the scene. */
export async function detach(project: EditorProject, { node, side }: Clip, seconds: number): Promise<void> {
  const timeline = project.timeline.view()
  const scene = project.picture.scene()?.source
  const clip = timeline?.model().clips.find(({ source }) => source !== undefined && source === node.source)
  if (!timeline || !scene || !clip || !node.parent?.source) return
  const hint = blocked(clip) ?? (clip.placed ? SYNC_HINT : undefined)
  if (hint) {
    notify(hint, "error")
    return
  }
  const view = project.view.tracks()
  const by = seconds * clip.scale
  const isSound = side === "audio"
  const away = isSound ? { soundBy: by } : { pictureBy: by }
  const { edits, sounds, placed } = planUnlinks([node], timeline.tracks(), view.placed, away)
  const result = await project.edits.write(
    [...edits, setTracks(scene, { ...view, placed })],
    undefined,
    "Unlink and move clip",
  )
  if (result) project.selection.set(isSound ? sounds : [wholeClip(node).source])
}

/**
 * Gives the videos that an edit is about to change a sound of their own, as a part of the same step of history. False
 * when that can't be; else the lanes are as the edit finds them.
 */
export async function splitBeforeEdit(
  project: EditorProject,
  nodes: readonly SceneNode[],
  coalesce: string,
  label: string,
): Promise<boolean> {
  const timeline = project.timeline.view()
  const scene = project.picture.scene()?.source
  // A muted one has no sound to keep.
  const videos = sounding(project.timeline, nodes).filter(({ props }) => !props.muted)
  if (isRefused(project, videos)) return false
  if (!timeline || !scene || videos.length === 0) return true
  const view = project.view.tracks()
  const { edits, placed } = planUnlinks(videos, timeline.tracks(), view.placed)
  if (!(await project.edits.write([...edits, setTracks(scene, { ...view, placed })], coalesce, label))) return false
  await project.edits.caughtUp()
  return true
}

/** The videos among them that are heard, each cut clip as a whole. */
function sounding(timeline: TimelineLink, nodes: readonly SceneNode[]): SceneNode[] {
  const videos = new Set(nodes.map(wholeClip).filter(({ tag, parent }) => tag === "video" && parent?.source))
  if (videos.size === 0) return []
  const heard = new Set(
    timeline
      .view()
      ?.tracks()
      .audio.flatMap(({ clips }) => clips.map(({ node }) => keyOf(wholeClip(node)))),
  )
  return [...videos].filter((video) => heard.has(keyOf(video)))
}

/** The renders of a loop share one element, and a sound beside it would play on all of them. */
function isRefused({ timeline, picture }: EditorProject, videos: readonly SceneNode[]): boolean {
  if (videos.length === 0) return false
  const clips = timeline.view()?.model().clips ?? []
  const rendered = clips.flatMap(({ fixed, source }) => (fixed && source ? (picture.node(source) ?? []) : []))
  const isLoop = rendered.some((node) => videos.includes(wholeClip(node)))
  if (isLoop) notify(LOOP_HINT, "error")
  return isLoop
}

const setTracks = (scene: string, tracks: TracksView): SetEdit & Edit => ({
  kind: "set",
  source: scene,
  props: { tracks },
})
