/*
 * Builds the editor's commands to add a colour grade to the clip at work and to switch the whole
 * grade, or a section of it, on and off. The target is looked up afresh both when a command is
 * asked if it is enabled and when it runs, so neither call relies on the other. The changes are
 * written by helpers that take the project's edits.
 */
import { GRADE_SECTIONS } from "../../../../runtime/grade/sections"
import { projectCommands } from "../../commands/command"
import { showPanel } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import type { SourceEdits } from "../../project/edits/source-edits"
import { addGrade, type Graded, gradeTarget, isGraded, toggleGrade, toggleSection } from "./grade"

/** The clip at work, if it has a grade that the source can name. */
function graded(project: EditorProject): Graded | undefined {
  const target = gradeTarget(project)
  return isGraded(target) && target.grade.source ? target : undefined
}

/**
 * Without a graded clip `run` gives undefined and `change` isn't called.
 */
const onGrade = (change: (edits: SourceEdits, target: Graded) => unknown) => ({
  isEnabled: (project: EditorProject) => graded(project) !== undefined,
  run(project: EditorProject) {
    const target = graded(project)
    return target && change(project.edits, target)
  },
})

export const COLOR_COMMANDS = projectCommands([
  {
    id: "color.add",
    title: "Add Color Grade",
    icon: "color",
    menu: "Clip",
    submenu: "Effects",
    group: 10,
    isEnabled(project) {
      const target = gradeTarget(project)
      return target !== undefined && !target.grade
    },
    run(project) {
      const target = gradeTarget(project)
      // Looked at again, so a clip that has a grade gets no second one and just has its panel
      // shown.
      if (target && !target.grade) void addGrade(project.edits, target)
      showPanel("right", "color")
    },
  },
  {
    id: "color.toggle",
    title: "Turn Color Grade On or Off",
    menu: "Clip",
    submenu: "Effects",
    group: 10,
    ...onGrade(toggleGrade),
  },
  ...GRADE_SECTIONS.map(({ id, title }) => ({
    id: `color.section.${id}`,
    title: `Turn ${title} On or Off`,
    icon: "color" as const,
    ...onGrade((edits, target) => toggleSection(edits, target, id)),
  })),
])
