// Scenes with clips at given times, for tests of what lies on the timeline.

import type { Props, SceneNode } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import { deriveTracks } from "./derive/derive-tracks"
import type { Hints, Lane, SceneReader, Tracks } from "./tracks"

/** Its times stand in its props. Its file has sound, unless that is "silent.mp4". */
export function clip(tag: string, id: string, from: number, to: number, props: Props = {}, children: SceneNode[] = []) {
  const src = tag === "video" ? { src: "a.mp4" } : {}
  return node(tag, { id, __source: `index.tsx:${id}`, from, to, ...src, ...props }, ...children)
}

const reader: SceneReader = {
  span: ({ props: { from, to } }) => (typeof from === "number" ? [from, to as number] : undefined),
  hasAudio: ({ tag, props }) => tag === "video" && props.src !== "silent.mp4",
}

export function derive(clips: readonly SceneNode[], hints?: Hints): Tracks {
  return deriveTracks(node("scene", {}, ...clips), reader, hints)
}

/** "a b | c | " for three lanes, the first one first. */
export function written(lanes: readonly Lane[]): string {
  return lanes.map(({ clips }) => clips.map((each) => each.node.id).join(" ")).join(" | ")
}
