/*
 * Renders the export page for a given project, and offers the playback and mark commands before
 * the page is built.
 */
import { offerCommands } from "../commands/command"
import { PLAYBACK_COMMANDS } from "../monitor/commands"
import { MARK_COMMANDS } from "../monitor/marks/commands"
import type { EditorProject } from "../project/editor-project"
import { ExportPage } from "./export-page"

export const exportPage = (project: EditorProject) => {
  offerCommands([...PLAYBACK_COMMANDS, ...MARK_COMMANDS])
  return <ExportPage project={project} />
}
