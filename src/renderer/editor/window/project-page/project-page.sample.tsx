import type { EditorProject } from "../../project/editor-project"
import { ProjectPage } from "./project-page"

export const projectPage = (project: EditorProject) => <ProjectPage project={project} />
