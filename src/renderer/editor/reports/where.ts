import { bottomTab, dockMode, leftPanel, rightOpen, rightTab, sidebarOpen } from "../layout/shell"
import { route } from "../project/route"

/** Where somebody is in the editor: names of its pages and panels, and nothing of theirs. */
export function whereInEditor(): [name: string, value: string][] {
  const { name } = route()
  const page: [string, string] = ["Page", name]
  if (name !== "project") return [page]
  return [
    page,
    ["Left panel", sidebarOpen() ? leftPanel() : "closed"],
    ["Right panel", rightOpen() ? rightTab() : "closed"],
    ["Bottom tab", bottomTab()],
    ["Dock", dockMode()],
  ]
}
