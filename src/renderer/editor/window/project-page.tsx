import { Match, onCleanup, onMount, Switch } from "solid-js"
import { pressed } from "../commands/keys"
import { Monitor } from "../monitor/monitor"
import { Transport } from "../monitor/transport"
import type { EditorProject } from "../project/editor-project"
import { setRoute } from "../project/open-project"
import { Icon } from "../ui/icon"
import "./project-page.css"

/** The open project: its picture, and what plays it. */
export function ProjectPage(props: { project: EditorProject }) {
  const { project } = props
  onMount(() => {
    const press = (event: KeyboardEvent) => pressed(event, project)
    addEventListener("keydown", press, { capture: true })
    onCleanup(() => removeEventListener("keydown", press, { capture: true }))
  })
  function leave(): void {
    project.pause()
    project.report()
    setRoute({ name: "projects" })
  }

  return (
    <main class="project-page">
      <header>
        <button type="button" class="quiet" onClick={leave}>
          <Icon name="back" />
          Projects
        </button>
        <h1>{project.info()?.name}</h1>
        <nav>
          <HistoryButton project={project} />
          <HistoryButton project={project} redo />
        </nav>
      </header>
      <section>
        <Monitor project={project} />
        <Switch>
          <Match when={project.compileError()}>
            {(error) => <Mistake title="The source doesn't compile" error={error()} />}
          </Match>
          <Match when={project.renderError()}>
            {(error) => <Mistake title="The project stops with an error" error={error()} />}
          </Match>
          <Match when={!project.mount()}>
            <div class="message opening">
              <p>Opening …</p>
            </div>
          </Match>
          <Match when={isEmpty(project)}>
            <div class="message">
              <p>{project.scene() ? "This scene is empty." : "This project has no scene."} Write into</p>
              <code>{project.info()?.dir}</code>
              <p>with any editor: the picture follows each save.</p>
            </div>
          </Match>
        </Switch>
      </section>
      <Transport project={project} />
    </main>
  )
}

function Mistake(props: { title: string; error: string }) {
  return (
    <div class="message" role="alert">
      <h2>{props.title}</h2>
      <pre>{props.error}</pre>
    </div>
  )
}

function HistoryButton(props: { project: EditorProject; redo?: boolean }) {
  const name = props.redo ? "Redo" : "Undo"
  const isPossible = () => props.project.undoState()[`can${name}`]
  const title = () =>
    isPossible()
      ? `${name}: ${props.project.undoState()[props.redo ? "redoLabel" : "undoLabel"]}`
      : `Nothing to ${name.toLowerCase()}`
  return (
    <button
      type="button"
      class="quiet"
      aria-label={name}
      title={title()}
      disabled={!isPossible()}
      onClick={() => props.project.undo(props.redo)}
    >
      <Icon name={props.redo ? "redo" : "undo"} />
    </button>
  )
}

function isEmpty({ calm, scene }: EditorProject): boolean {
  calm()
  return !scene()?.nodeChildren().length
}
