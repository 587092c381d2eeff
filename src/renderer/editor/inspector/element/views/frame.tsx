/*
 * Holds two controls of a scene: a choice of named frame sizes, and a checkbox that makes the
 * scene the active one. The checkbox changes the mounted nodes first and writes the source after
 * that, so it remembers the old state to return to if the write doesn't succeed.
 */
import { type SceneNode, setProps } from "../../../../../runtime/scene/node"
import type { Edit } from "../../../../../shared/source/edits"
import { Checkbox } from "../../../ui/fields/checkbox"
import { SelectField } from "../../../ui/fields/select-field"
import { FRAME_FORMATS, formatOf } from "../../frame-size/frame-formats"
import { useProperties } from "../../properties"
import { Wide } from "../../section"

const FORMATS = FRAME_FORMATS.map(({ name }) => ({ value: name, label: name }))

export function FormatField(props: { node: SceneNode }) {
  const { own, project } = useProperties()
  const format = () => {
    const { width, height } = own(props.node)
    return formatOf(width, height)
  }
  return (
    <Wide>
      <SelectField
        label="Format"
        value={format()}
        options={FORMATS}
        none="Custom"
        onChange={(name) => {
          // A choice that matches no format, such as the empty one, writes nothing and leaves
          // width and height as they are.
          const size = FRAME_FORMATS.find((format) => format.name === name)
          if (size) void project.edits.setProps(props.node, { width: size.width, height: size.height })
        }}
      />
    </Wide>
  )
}

/** The scene that the project opens with, and that its pictures are of. At most one is, and whoever picks it sees it. */
export function ActiveScene(props: { node: SceneNode }) {
  const { own, project } = useProperties()

  async function choose(isActive: boolean): Promise<void> {
    const scenes = project.picture.mount()?.world.scenes() ?? []
    // Taken before the loop below overwrites the marks, and matched to the scenes by index when
    // they are put back.
    const before = scenes.map((scene) => scene.props.active)
    const isChosen = (scene: SceneNode) => isActive && scene === props.node
    for (const scene of scenes) setProps(scene, { active: isChosen(scene) || undefined })
    // One write covers the scenes that have a source, so the old active scene loses its mark
    // together with the new one gaining it.
    const edits = scenes.flatMap((scene): Edit[] =>
      scene.source ? [{ kind: "set", source: scene.source, props: { active: isChosen(scene) } }] : [],
    )
    const shown = project.picture.sceneId()
    if (isActive) project.picture.setSceneId(props.node.id ?? null)
    if (await project.edits.write(edits)) return
    project.picture.setSceneId(shown)
    scenes.forEach((scene, i) => {
      setProps(scene, { active: before[i] })
    })
  }

  return (
    <Checkbox checked={Boolean(own(props.node).active)} onChange={choose}>
      Active scene
    </Checkbox>
  )
}
