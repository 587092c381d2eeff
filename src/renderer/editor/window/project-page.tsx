/*
 * Shows one open project: a header with the way back and the undo buttons, the monitor with at
 * most one message over it, and the transport below. While the page is mounted, it passes the
 * window's key presses to the project's commands. The parts read the project's signals directly,
 * so they follow it without passing state among themselves.
 */
import { Match, onCleanup, onMount, Switch } from "solid-js"
import { pressed } from "../commands/keys"
import { Monitor } from "../monitor/monitor"
import { Transport } from "../monitor/transport"
import type { EditorProject } from "../project/editor-project"
import { setRoute } from "../project/open-project"
import { Button, IconButton } from "../ui/buttons/button"
import { Empty } from "../ui/notices/empty"
import styles from "./project-page.module.css"

/** The open project: its picture, and what plays it. */
export function ProjectPage(props: { project: EditorProject }) {
  // Read from the props once, so the page stays with this project; showing another one takes a new
  // page.
  const { project } = props
  onMount(() => {
    // Listening in the capture phase gets the keys before the focused element does. Removal needs
    // this same function and the same phase, or the listener would outlive the page.
    const press = (event: KeyboardEvent) => pressed(event, project)
    addEventListener("keydown", press, { capture: true })
    onCleanup(() => removeEventListener("keydown", press, { capture: true }))
  })
  function leave(): void {
    project.pause()
    project.report()
    setRoute({ name: "projects" })
  }

  // `Switch` shows the first case that holds, so their order matters: a source that doesn't
  // compile shows its error even if nothing is mounted, instead of `Opening …`.
  return (
    <main class={styles.page}>
      <header>
        <Button kind="quiet" icon="chevronLeft" onClick={leave}>
          Projects
        </Button>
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
            <div class={`${styles.message} ${styles.opening}`}>
              <Empty>Opening …</Empty>
            </div>
          </Match>
          <Match when={isEmpty(project)}>
            <div class={styles.message}>
              <Empty title={project.scene() ? "This scene is empty." : "This project has no scene."}>
                Write into <code>{project.info()?.dir}</code> with any editor: the picture follows each save.
              </Empty>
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
    <div class={`${styles.message} ${styles.mistake}`} role="alert">
      <h2>{props.title}</h2>
      <pre>{props.error}</pre>
    </div>
  )
}

function HistoryButton(props: { project: EditorProject; redo?: boolean }) {
  // More than a label: it also completes the key `canUndo` or `canRedo` on the next line, so it
  // can't be reworded or translated alone.
  const name = props.redo ? "Redo" : "Undo"
  const isPossible = () => props.project.undoState()[`can${name}`]
  const title = () =>
    isPossible()
      ? `${name}: ${props.project.undoState()[props.redo ? "redoLabel" : "undoLabel"]}`
      : `Nothing to ${name.toLowerCase()}`
  return (
    <IconButton
      icon={props.redo ? "redo" : "undo"}
      label={name}
      data-tip={title()}
      disabled={!isPossible()}
      onClick={() => props.project.undo(props.redo)}
    />
  )
}

function isEmpty({ calm, scene }: EditorProject): boolean {
  // The value isn't used; reading it makes the message be decided anew when it changes. Without a
  // scene the length is undefined, which counts as empty too.
  calm()
  return !scene()?.nodeChildren().length
}
