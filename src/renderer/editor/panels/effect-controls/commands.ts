/*
 * Ties the actions of Effect Controls to entries of the Clip menu, under the Keyframes and Effects
 * submenus. Each entry pairs a test of whether it can be used with the function that it runs, and
 * both take the project and look up the current row or the selected keyframes for themselves. So
 * an entry keeps no state, and a test has to ask for the same things as the action beside it.
 */
import { type ProjectCommand, projectCommands } from "../../commands/command"
import { INTERPOLATIONS } from "../../lanes/keyframes/curves"
import {
  canStep,
  clearKeys,
  clearSection,
  hasKeys,
  hasRow,
  isAdded,
  isAnimatable,
  isAnimated,
  resetRow,
  resetSection,
  setInterpolation,
  sharedInterpolation,
  stepKey,
  toggleEffect,
  toggleKey,
  toggleRowGraph,
  toggleStopwatch,
} from "./actions"

/**
 * The rows leave out their place in the menu, which their type enforces, so it is set here alone.
 * Groups 8 and 9 share the submenu.
 */
const keyframes = (group: number, rows: Omit<ProjectCommand, "menu" | "submenu" | "group">[]): ProjectCommand[] =>
  rows.map((row) => ({ ...row, menu: "Clip", submenu: "Keyframes", group }))

const effects = (rows: Omit<ProjectCommand, "menu" | "submenu" | "group">[]): ProjectCommand[] =>
  rows.map((row) => ({ ...row, menu: "Clip", submenu: "Effects", group: 10 }))

export const EFFECT_COMMANDS = projectCommands([
  ...keyframes(8, [
    {
      id: "effects.previousKey",
      title: "Go to Previous Keyframe",
      // Enabled by the same lookup that stepKey goes by, so it is off when no keyframe lies before
      // the playhead.
      isEnabled: (project) => canStep(project, -1),
      run: (project) => stepKey(project, -1),
    },
    {
      id: "effects.toggleKey",
      title: "Add or Remove Keyframe",
      icon: "diamond",
      isEnabled: isAnimated,
      run: toggleKey,
    },
    {
      id: "effects.nextKey",
      title: "Go to Next Keyframe",
      isEnabled: (project) => canStep(project, 1),
      run: (project) => stepKey(project, 1),
    },
    { id: "effects.stopwatch", title: "Toggle Animation", isEnabled: isAnimatable, run: toggleStopwatch },
    {
      id: "effects.graphs",
      title: "Show Value and Velocity Graphs",
      isEnabled: isAnimated,
      run: toggleRowGraph,
    },
  ]),
  ...keyframes(9, [
    { id: "effects.clearKey", title: "Clear Keyframe", icon: "trash", isEnabled: hasKeys, run: clearKeys },
    ...INTERPOLATIONS.map(({ id, title }) => ({
      id: `effects.interpolation.${id}`,
      title: `Keyframe Interpolation: ${title}`,
      isEnabled: hasKeys,
      // Checked only when all selected keyframes are of this kind. With two kinds selected,
      // sharedInterpolation gives undefined and no entry is checked.
      isChecked: (project: Parameters<typeof hasKeys>[0]) => sharedInterpolation(project) === id,
      run: (project: Parameters<typeof hasKeys>[0]) => setInterpolation(project, id),
    })),
  ]),
  ...effects([
    { id: "effects.toggle", title: "Toggle Effect", isEnabled: isAdded, run: toggleEffect },
    { id: "effects.reset", title: "Reset Effect", isEnabled: hasRow, run: resetSection },
    { id: "effects.resetParameter", title: "Reset Parameter", isEnabled: hasRow, run: resetRow },
    { id: "effects.clear", title: "Clear Effect", isEnabled: isAdded, run: clearSection },
  ]),
])
