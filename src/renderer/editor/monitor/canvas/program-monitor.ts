import { type Accessor, createSignal } from "solid-js"
import type { Matrix, Rect } from "../../../../runtime/draw/box"
import { newCanvas } from "../../../../runtime/draw/canvas"
import { holderMatrix } from "../../../../runtime/draw/holder"
import { times } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"
import { sceneFrame } from "../../elements/scene-frame"
import type { EditorProject } from "../../project/editor-project"
import type { SnapLines } from "../gestures/snapping"
import { Drawn, type DrawnBox } from "./drawn"
import { restingBox } from "./resting-box"
import type { SceneView } from "./scene-view"

/** What gestures on the picture see of it and show over it. */
export interface ProgramMonitor {
  project: EditorProject
  view: SceneView
  /** What the last draw left where. */
  drawn: Accessor<Drawn>
  setDrawn(drawn: Drawn): void
  /** From the space that an element's place counts in to the monitor, as its props are now. */
  groundOf(node: SceneNode): Matrix | undefined
  /** The one element that has handles. */
  handled(): DrawnBox | undefined
  /** The same, where it rests, if the picture shows too little of it to take hold of. */
  resting(): DrawnBox | undefined
  /** What a press at the pointer would select. */
  hovered: Accessor<SceneNode | undefined>
  setHovered(node: SceneNode | undefined): void
  /** The lines that what is dragged lies on. */
  guides: Accessor<SnapLines | undefined>
  setGuides(lines: SnapLines | undefined): void
  /** A rectangle that is being drawn out. */
  band: Accessor<Rect | undefined>
  setBand(band: Rect | undefined): void
}

export function createProgramMonitor(project: EditorProject, view: SceneView): ProgramMonitor {
  const [hovered, setHovered] = createSignal<SceneNode>()
  const [guides, setGuides] = createSignal<SnapLines>()
  const [band, setBand] = createSignal<Rect>()
  const [drawn, setDrawn] = createSignal(new Drawn())
  const measuring = newCanvas(1, 1)

  function groundOf(node: SceneNode): Matrix | undefined {
    const { scale, x, y } = view.camera()
    const stage: Matrix = [scale, 0, 0, scale, x, y]
    if (node.tag === "scene") return stage
    const [scene, mount, spans] = [project.picture.sceneOf(node), project.picture.mount(), project.picture.spans()]
    if (!scene || !mount || !spans) return undefined
    const frame = sceneFrame(scene)
    const holder = holderMatrix(measuring, node, project.playhead.time(), { media: mount.media, spans })
    return holder && times(times(stage, [1, 0, 0, 1, frame.x, frame.y]), holder)
  }

  function resting(): DrawnBox | undefined {
    const [node, ...others] = project.selection.nodes()
    if (!node || others.length > 0) return undefined
    return restingBox(project, node, () => groundOf(node), drawn().boxOf(node))
  }

  return {
    project,
    view,
    drawn,
    setDrawn: (latest) => void setDrawn(latest),
    groundOf,
    resting,
    handled() {
      const nodes = project.selection.nodes()
      return nodes.length === 1 ? (resting() ?? drawn().boxOf(nodes[0]!)) : undefined
    },
    hovered,
    setHovered: (node) => void setHovered(() => node),
    guides,
    setGuides: (lines) => void setGuides(lines),
    band,
    setBand: (rect) => void setBand(rect),
  }
}
