import { applyToSelection, selectionTakes } from "../../actions/effects/apply-effect"
import { projectCommands } from "../../commands/command"
import { CATALOG } from "../../elements/effects/catalog"

/** Search finds every effect by its name and its folder. A menu of all would be too long to read. */
export const CATALOG_COMMANDS = projectCommands(
  CATALOG.map((entry) => ({
    id: `effects.add.${entry.id}`,
    title: [...entry.path, entry.name].join(": "),
    words: entry.words,
    icon: "effects",
    isEnabled: (project) => selectionTakes(project, entry),
    run: (project) => applyToSelection(project, entry),
  })),
)
