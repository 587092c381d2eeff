import type { SceneNode } from "../../../../../runtime/scene/node"
import { round } from "../../../../../shared/numbers"
import { beginOn } from "../../../actions/selection/change-clip"
import { keyTime, type MovedKey, planKeyLanding } from "../../../lanes/keyframes/key-edits"
import { keysMoved } from "../../../lanes/keyframes/param-edits"
import { dragOrClick } from "../../../ui/pointer-drag"
import type { EffectControls } from "../effect-controls"
import { selectedKeys } from "../shown-clip"

/** Selects a keyframe alone, unless it is one of several that are selected: those are then worked on together. */
export function pickKey({ project, shown }: EffectControls, key: SceneNode, isToggle = false): void {
  if (key.source === undefined) return
  if (!isToggle) {
    if (!project.isSelected(key.source)) project.select(key.source)
    return
  }
  const clip = shown()?.clip.source
  project.select(key.source, { toggle: true })
  // Without anything selected the panel would be empty.
  if (project.sel().length === 0) project.select(clip)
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
    const time = project.sceneTimeOfLocal(panel.shown()?.clip ?? clip, keyTime(key))
    if (time !== undefined) project.setTime(time)
  }
  if (project.isLocked(clip)) {
    goThere()
    return
  }

  const begin = () => {
    const held = selectedKeys(project, shown).map((key) => ({ key, from: keyTime(key) }))
    const room = { low: panel.localOf(0), high: panel.localOf(1) }
    const pixel = (room.high - room.low) / panel.laneWidth()
    const gesture = beginOn(project, clip)
    let moved: MovedKey[] = []
    return {
      move({ clientX }: PointerEvent) {
        moved = keysMoved(held, (clientX - press.clientX) * pixel, project.fps(), room)
        gesture.change(planKeyLanding(moved, project.fps()))
      },
      drop() {
        const hasMoved = moved.some(({ time }, i) => round(time) !== round(held[i]!.from))
        if (hasMoved) void gesture.commit(held.length > 1 ? "Move keyframes" : "Move keyframe")
        else gesture.cancel()
      },
      cancel: gesture.cancel,
    }
  }
  dragOrClick(press, begin, goThere, "x")
}
