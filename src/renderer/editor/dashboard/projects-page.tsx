/*
 * Reads the project list through the bridge as a resource and shows one of three things: the
 * reason it could not be read, a hint that there are none, or cards with the last opened first.
 * Naming a new project, picking a folder and clicking a card all hand `open` a function that
 * yields an id, and `open` passes that id to `openProject`. The host's list-changed event reads
 * the list again until the page is taken down.
 */
import { createResource, createSignal, For, Match, onCleanup, Switch } from "solid-js"
import { bridge } from "../../host/bridge"
import { openProject } from "../project/open-project"
import { listProjects, type ProjectInfo } from "../project/project-info"
import { Button } from "../ui/buttons/button"
import { caught } from "../ui/caught"
import { TextBox } from "../ui/fields/text-box"
import { Mark } from "../ui/icon"
import { errText, notify } from "../ui/toast"
import { ProjectCard } from "./project-card"
import "./projects-page.css"

/** The projects of this computer: open one, make one, or take in a folder. */
export function ProjectsPage() {
  const { fetcher, error } = caught(() => listProjects(bridge))
  const [projects, { refetch }] = createResource(fetcher)
  onCleanup(bridge.on("project:list-changed", () => void refetch()))
  // `toSorted` returns a new array, so the resource's own value keeps its order. A project without
  // `openedAt` counts as 0: times of 200, none and 100 come out as 200, 100, none. `latest` holds
  // the previous list during a refetch, so the cards stay in place.
  const latest = () => projects.latest?.toSorted((a, b) => (b.openedAt ?? 0) - (a.openedAt ?? 0))

  async function open(choose: () => Promise<Pick<ProjectInfo, "id"> | null>): Promise<void> {
    try {
      const chosen = await choose()
      // Null means nothing was chosen; that is no failure, so it ends here without a message.
      if (chosen) await openProject(chosen.id)
    } catch (error) {
      notify(errText(error), "error")
    }
  }

  return (
    <main class="projects-page">
      <header>
        <Mark size={28} />
        <h1>Projects</h1>
        <NewProject create={(name) => open(() => bridge.invoke("project:create", name))} />
        <Button icon="folder" onClick={() => open(() => bridge.invoke("project:pick-folder"))}>
          Open folder
        </Button>
      </header>
      <Switch>
        <Match when={error()}>{(failure) => <p class="empty">{failure().message}</p>}</Match>
        <Match when={latest()?.length === 0}>
          <p class="empty">No projects yet. Name one above, or open a folder that holds one.</p>
        </Match>
        <Match when={latest()}>
          {(list) => (
            <ul>
              <For each={list()}>
                {(project) => <ProjectCard project={project} open={() => open(async () => project)} />}
              </For>
            </ul>
          )}
        </Match>
      </Switch>
    </main>
  )
}

function NewProject(props: { create: (name: string) => Promise<void> }) {
  const [name, setName] = createSignal("")

  function submit(event: SubmitEvent): void {
    event.preventDefault()
    // A name of spaces trims to an empty string and becomes "Untitled".
    void props.create(name().trim() || "Untitled")
  }

  return (
    <form onSubmit={submit}>
      <TextBox
        label="Name of the new project"
        placeholder="New project"
        value={name()}
        onInput={({ currentTarget }) => setName(currentTarget.value)}
      />
      <Button type="submit" kind="primary">
        Create
      </Button>
    </form>
  )
}
