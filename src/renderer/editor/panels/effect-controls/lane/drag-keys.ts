import type { SceneNode } from "../../../../../runtime/scene/node"
import { dragKeys } from "../../../actions/keyframes/drag-keys"
import { keyTime } from "../../../lanes/keyframes/key-edits"
import type { EffectControls } from "../effect-controls"
import { selectedKeys } from "../shown-clip"

/** Selects a keyframe alone, unless it is one of several that are selected: those are then worked on together. */
export function pickKey({ project, shown }: EffectControls, key: SceneNode, isToggle = false): void {
  if (key.source === undefined) return
  if (!isToggle) {
    if (!project.selection.isSelected(key.source)) project.selection.select(key.source)
    return
  }
  const clip = shown()?.clip.source
  project.selection.select(key.source, { toggle: true })
  // Without anything selected the panel would be empty.
  if (project.selection.sources().length === 0) project.selection.select(clip)
}

/** Moves the selected keyframes in time. A click puts the playhead on the one that is pressed. */
export function pressKey(panel: EffectControls, press: PointerEvent, key: SceneNode): void {
  if (press.button !== 0) return
  press.preventDefault()
  pickKey(panel, key, press.shiftKey)
  const { project } = panel
  const shown = panel.shown()
  if (press.shiftKey || !shown) return
  const { clip } = shown
  // A build that comes after the press puts other nodes in the place of the clip and its keyframes.
  const now = () => panel.shown() ?? shown
  const goThere = () => {
    const time = project.picture.sceneTimeOfLocal(now().clip, keyTime(key))
    if (time !== undefined) project.playback.setTime(time)
  }
  if (project.timeline.isLocked(clip)) {
    goThere()
    return
  }

  const ends = { low: panel.localOf(0), high: panel.localOf(1) }
  dragKeys(project, press, {
    clip,
    keys: () => selectedKeys(project.selection, now()),
    secondsPerPx: () => (ends.high - ends.low) / panel.laneWidth(),
    room: ends,
    click: goThere,
  })
}
