import { Match, Switch } from "solid-js"
import { render } from "solid-js/web"
import { loadBundledFonts } from "../../fonts/load"
import { bridge } from "../../host/bridge"
import { prepareRealm } from "../../host/realm"
import { ProjectsPage } from "../dashboard/projects-page"
import { openProject, project, route } from "../project/open-project"
import { Overlays } from "../ui/overlays"
import { ProjectPage } from "./project-page"

/** The page that people work in. */
export function startEditor(root: HTMLElement): void {
  void loadBundledFonts()
  prepareRealm()
  bridge.on("app:show-project", (id: string) => void openProject(id))
  render(() => <Editor />, root)
}

function Editor() {
  return (
    <>
      <Switch fallback={<ProjectsPage />}>
        <Match keyed when={route().name === "project" && project()}>
          {(open) => <ProjectPage project={open} />}
        </Match>
      </Switch>
      <Overlays />
    </>
  )
}
