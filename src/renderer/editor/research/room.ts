/*
 * Registers the research page as a room of the editor and adds a File menu command that opens it.
 */
import { openResearch } from "../chat/open-research"
import type { Room } from "../commands/room"
import { ResearchPage } from "./research-page"

export const RESEARCH: Room = {
  page: { name: "research", title: "Research", icon: "telescope", place: "over", view: ResearchPage },
  commands: [
    {
      id: "workspace.research",
      title: "Research Topics",
      words: "ideas trends youtube reddit",
      icon: "telescope",
      menu: "File",
      group: 4,
      run: () => openResearch(),
    },
  ],
}
