import { createContext, useContext } from "solid-js"
import { CutPart, cutParts, type Props, type SceneNode } from "../../../runtime/scene/node"
import { readProp, writtenProps } from "../elements/params/prop-rules"
import { keyAt, paramOf, planKeyAt } from "../lanes/keyframes/param-edits"
import type { EditorProject } from "../project/editor-project"
import type { Gesture } from "../project/edits/gesture"
import type { Picture } from "../project/picture/picture"
import type { KeyCtl } from "../ui/fields/key-toggle"
import type { Gestures } from "../ui/fields/numbers/number-field"
import { type Prop, usualOf } from "./props/prop"

type Edits = Parameters<Gesture["change"]>[0]

/** What the fields of Properties read of the open project, and their one way into its source. */
export interface Properties {
  project: EditorProject
  /** The element's own props. Wakes the reader when it changes, wherever the playhead is. */
  own(node: SceneNode): Readonly<Props>
  /** The props that an element shows at the playhead. Wakes the reader whenever they may have changed. */
  live(node: SceneNode): Readonly<Props>
  /** Sets a prop as the picture is to show it at the playhead. An absent value goes back to what counts anyway. */
  set(node: SceneNode, prop: Prop, value: unknown): void
  /** Writes edits, or shows them while a drag goes on. */
  write(edits: Edits, label?: string): void
  /** The keyframes at the playhead, by the prop that has some. */
  keysOf(node: SceneNode): Readonly<Record<string, KeyCtl["state"]>>
  /** Adds a keyframe at the playhead, or removes the one that is there. */
  toggleKey(node: SceneNode, prop: Prop): void
  /** A drag over many values is one change. */
  gestures: Gestures
  isDragging(): boolean
}

const PropertiesContext = createContext<Properties>()
export const PropertiesProvider = PropertiesContext.Provider
export const useProperties = (): Properties => useContext(PropertiesContext)!

export function createProperties(project: EditorProject): Properties {
  let drag: { gesture: Gesture; label?: string; before: Map<SceneNode, Readonly<Props>> } | undefined

  function own(node: SceneNode): Readonly<Props> {
    follow(project.picture, node)
    return node.props
  }

  function write(edits: Edits, label?: string): void {
    if (!drag) {
      void project.edits.write(edits, undefined, label)
      return
    }
    drag.gesture.change(edits)
    drag.label = label
  }

  function end(how: (gesture: Gesture, label?: string) => unknown): void {
    if (drag) void how(drag.gesture, drag.label)
    drag = undefined
  }

  /** Each step of a drag stands for the whole change, and so begins with what was there. */
  function shownBefore(node: SceneNode): Readonly<Props> {
    const shown = drag?.before.get(node) ?? { ...project.edits.liveProps(node) }
    drag?.before.set(node, shown)
    return shown
  }

  return {
    project,
    own,
    live(node) {
      own(node)
      followKeys(project, node)
      return project.edits.liveProps(node)
    },
    write,
    set: (node, prop, value) => write(setEdits(project, node, prop, value, shownBefore(node))),
    keysOf(node) {
      own(node)
      return Object.fromEntries(followKeys(project, node).map((name) => [name, keyState(project.picture, node, name)]))
    },
    toggleKey: (node, prop) => toggleKey(project, node, prop),
    gestures: {
      begin() {
        end((gesture) => gesture.cancel())
        drag = { gesture: project.edits.begin(), before: new Map() }
      },
      commit: () => end((gesture, label) => gesture.commit(label)),
      cancel: () => end((gesture) => gesture.cancel()),
    },
    isDragging: () => drag !== undefined,
  }
}

/** What the picture takes a prop's value from, among all that an element has. */
export const valueIn = (props: Readonly<Props>, prop: Prop): unknown => readProp(prop, prop.name, props)

/** The edits that make the picture show a value of a prop at the playhead. */
export function setEdits(
  project: EditorProject,
  node: SceneNode,
  prop: Prop,
  value: unknown,
  shown: Readonly<Props> = project.edits.liveProps(node),
): Edits {
  // What keyframes say would go on; the key at the playhead is what can go back.
  const wanted = value ?? (keysIn(node, prop).track ? usualOf(prop, node, project) : undefined)
  const edits = project.edits.propEdits(node, {
    ...writtenProps(prop, prop.name, wanted, shown),
    ...prop.along?.(project.picture, node, wanted),
  })
  if (wanted !== false) return edits
  return edits.map((edit) => (edit.kind === "set" ? { ...edit, literal: [prop.name] } : edit))
}

const keysIn = (node: SceneNode, { name, read, write }: Pick<Prop, "name" | "read" | "write">) =>
  paramOf(node, { prop: name, read, write })

const keyState = (picture: Picture, node: SceneNode, name: string) =>
  keyAt(keysIn(node, { name }), picture.playheadOn(node)) ? "key" : "track"

function toggleKey(project: EditorProject, node: SceneNode, prop: Prop): void {
  const none = prop.control === "color" ? "transparent" : 0
  const now = valueIn(project.edits.liveProps(node), prop) ?? usualOf(prop, node, project) ?? none
  const plan = planKeyAt(keysIn(node, prop), project.picture.playheadOn(node), now)
  if (plan) void project.edits.write(plan.edits, undefined, plan.label)
}

/** Wakes the reader when the element changes. */
function follow(picture: Picture, node: SceneNode): void {
  if (node instanceof CutPart) {
    picture.follow(node.cut)
    // They have their clip's props since it was last asked for them.
    cutParts(node.cut)
  }
  picture.follow(node)
}

/** Wakes the reader when keyframes change, and with each frame while they move the element; gives the props they move. */
function followKeys({ picture, playhead }: EditorProject, node: SceneNode): string[] {
  const tracks = node.childrenOf("keyframeTrack")
  for (const track of tracks) {
    picture.follow(track)
    for (const key of track.childrenOf("keyframe")) picture.follow(key)
  }
  if (tracks.length > 0) {
    picture.timing()
    playhead.time()
  }
  return tracks.map(({ props }) => String(props.property))
}
