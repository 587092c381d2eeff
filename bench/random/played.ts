import type { SceneNode } from "../../src/runtime/scene/node"

/** A picture or a sound as the scene plays it. */
export interface Played {
  kind: "picture" | "sound"
  what: string
  /** The seconds of its file at its start and end; the same for what is the same all along. */
  from: number
  to: number
  start: number
  end: number
  /** The addresses of the element and of all that holds it. */
  within: readonly string[]
}

/** Runs in the page. */
export function playedIn(): Played[] {
  const project = __pelmorEditor.project()!
  const scene = project.picture.scene()!
  const found: Played[] = []
  const see = (node: SceneNode, within: readonly string[]) => {
    const around = [...within, node.source ?? "", ...("cut" in node ? [(node.cut as SceneNode).source ?? ""] : [])]
    if (node.tag === "group" || node.tag === "sequence") {
      for (const child of node.nodeChildren()) see(child, around)
      return
    }
    const span = project.picture.playedSpan(node)
    if (!span || span[1] - span[0] < 0.001) return
    const [start, end] = span
    const isFile = node.tag === "video" || node.tag === "audio"
    const [from, to] = isFile
      ? [project.picture.localTime(node, start), project.picture.localTime(node, end - 0.0001)]
      : [0, 0]
    const what = node.tag === "text" ? node.textContent() : String(node.props.src ?? node.tag)
    const played = { what, from, to, start, end, within: around }
    if (node.tag !== "audio" && !node.props.hidden) found.push({ kind: "picture", ...played })
    const isHeard = (node.tag === "audio" || project.timeline.view()?.hasAudio(node)) && !node.props.muted
    if (isHeard) found.push({ kind: "sound", ...played })
  }
  for (const child of scene.nodeChildren()) see(child, [])
  return found
}

/** Runs in the page. */
export const selectedIn = (): string[] => [...__pelmorEditor.project()!.selection.sources()]
