/*
 * Hands ROOMS to offerRooms as the module loads, and exports a function that renders ProjectPage
 * for a given project.
 */
import { offerRooms } from "../../commands/room"
import type { EditorProject } from "../../project/editor-project"
import { ROOMS } from "../rooms"
import { ProjectPage } from "./project-page"

offerRooms(ROOMS)

export const projectPage = (project: EditorProject) => <ProjectPage project={project} />
