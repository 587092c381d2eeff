import type { Component } from "solid-js"
import { render } from "solid-js/web"
import type { EditorProject } from "../editor/project/editor-project"
import { openProject } from "../editor/project/open-project"
import { listProjects } from "../editor/project/project-info"
import { project } from "../editor/project/route"
import { Overlays } from "../editor/ui/overlays"
import { loadBundledFonts } from "../fonts/load"
import { bridge } from "../host/bridge"
import { prepareRealm } from "../host/realm"
import "../editor/ui/theme.css"

/** A view with what it shows. One that takes the open project gets a real one. */
export type Sample = (project: EditorProject) => ReturnType<Component>

/** Fills the page with one view, as a window would show it. */
export async function showSample(sample: Sample): Promise<void> {
  await loadBundledFonts()
  if (sample.length > 0) {
    prepareRealm()
    const [film] = await listProjects(bridge)
    await openProject(film!.id)
  }
  const page = () => (
    <>
      <div
        style={{
          display: "grid",
          height: "100vh",
          "grid-template": "minmax(0, 1fr) / minmax(0, 1fr)",
          overflow: "auto",
        }}
      >
        {sample(project()!)}
      </div>
      <Overlays />
    </>
  )
  render(page, document.getElementById("root")!)
  await document.fonts.ready
  document.documentElement.dataset.isShown = ""
}
