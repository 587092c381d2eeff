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
  const goThere = () => {
    // A build that came meanwhile has put another node in the clip's place.
    const time = project.picture.sceneTimeOfLocal(panel.shown()?.clip ?? clip, keyTime(key))
    if (time !== undefined) project.playback.setTime(time)
  }
  if (project.timeline.isLocked(clip)) {
    goThere()
    return
  }

  const ends = { low: panel.localOf(0), high: panel.localOf(1) }
  dragKeys(project, press, {
    clip,
    keys: () => selectedKeys(project.selection, shown),
    secondsPerPx: () => (ends.high - ends.low) / panel.laneWidth(),
    room: ends,
    click: goThere,
  })
}
