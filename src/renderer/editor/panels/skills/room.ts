/*
 * Describes the Skills panel in the left dock and the two File menu commands that go with it. One
 * command opens the panel with its new-skill form, while the other leaves the panel alone and puts
 * a request to the agent of the project it is run for.
 */
import { askAgent } from "../../chat/session/agent-request"
import { projectCommands } from "../../commands/command"
import type { Room } from "../../commands/room"
import { showPanel } from "../../layout/shell"
import { askNewSkill } from "./list/new-skill"
import { saveRequest } from "./skill/agent-requests"
import { SkillsPanel } from "./skills-panel"

export const SKILLS: Room = {
  panel: {
    dock: "left",
    id: "skills",
    title: "Skills",
    icon: "skill",
    command: "view.skills",
    view: SkillsPanel,
    isApart: true,
  },
  commands: projectCommands([
    {
      id: "skills.new",
      title: "New Skill...",
      words: "style template agent",
      menu: "File",
      group: 3,
      // The asking is a counter that lives outside the panel, so a panel that is only now being
      // built can still read it, and asking twice still counts as a change.
      run() {
        showPanel("left", "skills")
        askNewSkill()
      },
    },
    {
      id: "skills.fromFilm",
      title: "Save Film's Making as Skill...",
      words: "style template agent remember reuse",
      menu: "File",
      group: 3,
      run: ({ id }) => askAgent(id, saveRequest("workspace")),
    },
  ]),
}
