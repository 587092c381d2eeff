import { Match, Switch } from "solid-js"
import { EDITOR_AREA } from "../../commands/keys/press-targets"
import { Monitor } from "../../monitor/monitor"
import { Transport } from "../../monitor/transport"
import type { EditorProject } from "../../project/editor-project"
import { Empty } from "../../ui/notices/empty"
import styles from "./program.module.css"

/** The Program monitor, or what is to be said where there is no picture. */
export function Program(props: { project: EditorProject }) {
  const { project } = props
  return (
    <section class={styles.program} aria-label="Program">
      <div class={styles.stage} {...{ [EDITOR_AREA]: "" }}>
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
      </div>
      <Transport project={project} />
    </section>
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

function isEmpty({ scene, follow }: EditorProject): boolean {
  const shown = scene()
  if (!shown) return true
  follow(shown)
  return shown.nodeChildren().length === 0
}
