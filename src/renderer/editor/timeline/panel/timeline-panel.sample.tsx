import type { EditorProject } from "../../project/editor-project"
import { TimelinePanel } from "./timeline-panel"

export const timelinePanel = (project: EditorProject) => <TimelinePanel project={project} />
