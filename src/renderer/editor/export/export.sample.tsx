import type { EditorProject } from "../project/editor-project"
import { ExportPage } from "./export-page"

export const exportPage = (project: EditorProject) => <ExportPage project={project} />
