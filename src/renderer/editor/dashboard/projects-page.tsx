import { createResource, createSignal, For, Match, onCleanup, Switch } from "solid-js"
import { bridge } from "../../host/bridge"
import { openProject } from "../project/open-project"
import { listProjects, type ProjectInfo } from "../project/project-info"
import { caught } from "../ui/caught"
import { Icon } from "../ui/icon"
import { errText, notify } from "../ui/toast"
import { ProjectCard } from "./project-card"
import "./projects-page.css"

/** The projects of this computer: open one, make one, or take in a folder. */
export function ProjectsPage() {
  const { fetcher, error } = caught(() => listProjects(bridge))
  const [projects, { refetch }] = createResource(fetcher)
  onCleanup(bridge.on("project:list-changed", () => void refetch()))
  const latest = () => projects.latest?.toSorted((a, b) => (b.openedAt ?? 0) - (a.openedAt ?? 0))

  async function open(choose: () => Promise<Pick<ProjectInfo, "id"> | null>): Promise<void> {
    try {
      const chosen = await choose()
      if (chosen) await openProject(chosen.id)
    } catch (error) {
      notify(errText(error), "error")
    }
  }

  return (
    <main class="projects-page">
      <header>
        <Mark />
        <h1>Projects</h1>
        <NewProject create={(name) => open(() => bridge.invoke("project:create", name))} />
        <button type="button" onClick={() => open(() => bridge.invoke("project:pick-folder"))}>
          <Icon name="folder" />
          Open folder
        </button>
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

/** The app's own sign, as on its icon. */
function Mark() {
  return (
    <svg class="mark" viewBox="18 12 32 40" aria-hidden="true">
      <path d="M20 14h14a13 13 0 0 1 0 26h-6v10h-8z" />
      <path class="cut" d="M28 21v12l10-6z" />
    </svg>
  )
}

function NewProject(props: { create: (name: string) => Promise<void> }) {
  const [name, setName] = createSignal("")

  function submit(event: SubmitEvent): void {
    event.preventDefault()
    void props.create(name().trim() || "Untitled")
  }

  return (
    <form onSubmit={submit}>
      <input
        aria-label="Name of the new project"
        placeholder="New project"
        spellcheck={false}
        value={name()}
        onInput={({ currentTarget }) => setName(currentTarget.value)}
      />
      <button type="submit" class="primary">
        Create
      </button>
    </form>
  )
}
