import { type Accessor, createMemo, createSignal } from "solid-js"
import { frameSize } from "../../../../runtime/scene/frame-size"
import { isCut, type SceneNode } from "../../../../runtime/scene/node"
import { sceneRate } from "../../../../runtime/timing/frame-rate"
import { STILL_SECONDS } from "../../../../shared/media/assets"
import { round } from "../../../../shared/numbers"
import { pendingAddress } from "../../../../shared/source/address"
import type { Props } from "../../../../shared/source/edits"
import { sceneToFill } from "../../actions/new-layer"
import { topSpot } from "../../actions/top-spot"
import { layerChildren } from "../../elements/names"
import { rightOf } from "../../elements/scene-frame"
import { sceneItem } from "../../monitor/source/source-item"
import { sourceOf } from "../../monitor/source/source-monitor"
import type { EditorProject } from "../../project/editor-project"
import { perProject } from "../../project/per-project"

export interface LayerRow {
  /** Stays the same through every build, which draws the element as another node. */
  key: string
  node: SceneNode
  depth: number
  /** Nothing for what holds nothing. */
  isOpen?: boolean
}

export interface Layers {
  rows: Accessor<readonly LayerRow[]>
  /** Opens or folds a row. */
  turn(node: SceneNode): void
  pick(node: SceneNode, isToggle: boolean): void
  /** Before the first click of two: that one may bring another scene to the Program monitor. */
  noteScene(): void
  /** What a double click does: a scene comes up in the Source monitor, and a text can be typed in. */
  open(node: SceneNode): void
  toggleHidden(node: SceneNode): void
  addScene(): void
  add(tag: "rect" | "captions"): Promise<void>
}

/** The rows that were turned over, by address: they stay so while another panel shows, and through every build. */
const turnedRows = perProject(() => createSignal<ReadonlySet<string>>(new Set()))

/** Everything in the project's scenes, as a tree that a person selects, hides and adds to. */
export function createLayers(project: EditorProject): Layers {
  const [turned, setTurned] = turnedRows(project)

  let sceneBefore: string | null = null

  const rows = createMemo(() => {
    project.picture.shape()
    const stage = project.picture.mount()?.world.stage
    const scenes = stage?.children.filter(({ isText }) => !isText) ?? []
    return listRows(scenes, turned())
  })

  return {
    rows,
    turn(node) {
      const next = new Set(turned())
      if (!next.delete(keyOf(node))) next.add(keyOf(node))
      setTurned(next)
    },
    pick(node, isToggle) {
      project.selection.select(node.source, { toggle: isToggle })
      const scene = project.picture.sceneOf(node)
      if (scene?.id && scene.id !== project.picture.scene()?.id) project.picture.setSceneId(scene.id)
    },
    noteScene() {
      sceneBefore = project.picture.sceneId()
    },
    open(node) {
      const scene = node.tag === "scene" ? sceneItem(node) : undefined
      if (scene) {
        project.picture.setSceneId(sceneBefore)
        sourceOf(project).open(scene)
      }
      if (node.tag === "text" && node.source) project.canvas()?.editText(node.source)
    },
    toggleHidden: (node) => void project.edits.setProps(node, { hidden: node.props.hidden ? undefined : true }),
    addScene: () => void addScene(project),
    add: (tag) => addElement(project, tag),
  }
}

const keyOf = ({ source, uid }: SceneNode) => source ?? String(uid)

/** From the top down. */
function listRows(scenes: readonly SceneNode[], turned: ReadonlySet<string>): LayerRow[] {
  const rows: LayerRow[] = []
  /** What a loop draws has one address. */
  const drawn = new Map<string, number>()
  const ahead = scenes.map((node) => ({ node, depth: 0 })).reverse()
  for (let next = ahead.pop(); next; next = ahead.pop()) {
    const { node, depth } = next
    const children = layerChildren(node)
    // A cut clip can have a hundred parts, so they show only when they are asked for.
    const isOpen = children.length > 0 ? isCut(node) === turned.has(keyOf(node)) : undefined
    const address = keyOf(node)
    const before = drawn.get(address) ?? 0
    drawn.set(address, before + 1)
    rows.push({ key: `${address} ${before}`, node, depth, isOpen })
    if (isOpen) for (const child of children.reverse()) ahead.push({ node: child, depth: depth + 1 })
  }
  return rows
}

async function addScene({ picture, edits }: EditorProject): Promise<void> {
  const { world, media } = picture.mount() ?? {}
  const parent = world?.stage?.source
  if (!world || !parent) return
  const scenes = world.scenes()
  const before = scenes.at(-1)
  const size = frameSize(before ?? { props: {} })
  // A film has one rate, and nothing in a new scene tells it yet.
  const rate = before && sceneRate(before, picture.spans(), media)
  const fps = rate && rate.from !== "default" ? { fps: rate.fps } : {}
  const x = before ? rightOf(before) : 0
  const props = { name: `Scene ${scenes.length + 1}`, ...size, ...fps, fill: "black", x }
  await edits.write([{ kind: "insert", parent, tag: "scene", props }], undefined, "Add scene")
}

const NEW_ELEMENTS: Record<"rect" | "captions", Props> = {
  rect: { x: 160, y: 160, width: 400, height: 240, fill: "#3b82f6", cornerRadius: 16 },
  captions: { preset: "classic" },
}

async function addElement(project: EditorProject, tag: "rect" | "captions"): Promise<void> {
  const parent = sceneToFill(project.picture)?.parent
  if (!parent) return
  const start = project.picture.snap(project.playhead.time())
  const source = pendingAddress()
  const span = { start: round(start), end: round(start + STILL_SECONDS) }
  const props = { ...NEW_ELEMENTS[tag], ...span }
  const spot = tag === "captions" ? {} : topSpot(project.timeline, span)
  const result = await project.edits.write(
    [{ kind: "insert", parent, ...spot, tag, props, source }],
    undefined,
    `Add ${tag}`,
  )
  const added = result?.ids[source]
  if (!added) return
  project.selection.select(added)
  void project.timeline.view()?.showSelected()
}
