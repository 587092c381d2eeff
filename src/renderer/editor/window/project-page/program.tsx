/*
 * Lays messages and an error banner over the canvas, with the transport below. What is shown
 * follows from whether the picture is mounted, whether its film is empty, and whether problem()
 * finds a compile or render error. The same Problem fills the banner and the request that goes to
 * the agent.
 */
import { Match, Show, Switch } from "solid-js"
import { askAgent } from "../../chat/session/agent-request"
import { commandOf, run } from "../../commands/command"
import { keysOf } from "../../commands/keys/bindings"
import { Canvas } from "../../monitor/canvas/canvas"
import { ErrorBanner } from "../../monitor/canvas/error-banner"
import { Transport } from "../../monitor/transport"
import type { EditorProject } from "../../project/editor-project"
import type { Build } from "../../project/picture/build"
import { Button } from "../../ui/buttons/button"
import { Empty } from "../../ui/notices/empty"
import { hasBrief, isEmptyFilm, openBrief } from "./brief"
import styles from "./program.module.css"

/** The Program monitor, and what is to be said where its picture isn't what one expects. */
export function Program(props: { project: EditorProject }) {
  const { project } = props
  // An unmounted picture with an error matches neither case of the Switch, so the banner stands
  // alone then. The banner is outside the Switch, so a mounted, empty film can show its first
  // steps and an error together.
  return (
    <section class={styles.program} aria-label="Program">
      <div class={styles.stage}>
        <Canvas project={project} />
        <Switch>
          <Match when={!project.picture.mount() && !problem(project.build)}>
            <div class={`${styles.message} ${styles.opening}`}>
              <Empty>Opening …</Empty>
            </div>
          </Match>
          <Match when={project.picture.mount() && isEmptyFilm(project.picture)}>
            <div class={styles.message} style={{ "padding-inline": besideFrame(project) }}>
              <Empty
                title={project.picture.scene() ? "This scene is empty." : "This project has no scene."}
                action={<FirstSteps project={project} />}
              >
                Drop media here, draw or type on the picture, or write its code, in the Code panel or in any editor.
              </Empty>
            </div>
          </Match>
        </Switch>
        <Show when={problem(project.build)}>
          {(shown) => (
            <ErrorBanner
              {...shown()}
              isStillShowing={project.picture.mount() !== null}
              onAsk={() => askAgent(project.id, mendRequest(shown()))}
            />
          )}
        </Show>
      </div>
      <Transport project={project} />
    </section>
  )
}

function FirstSteps(props: { project: EditorProject }) {
  return (
    <div class={styles.steps}>
      <Button kind="primary" onClick={() => run("file.import")}>
        {commandOf("file.import")?.title}
        <kbd>{keysOf("file.import")}</kbd>
      </Button>
      <Show when={hasBrief(props.project)}>
        <Button onClick={() => openBrief(props.project)}>Read the Brief</Button>
      </Show>
    </div>
  )
}

/** The code that the message quotes is the agent's to read in the file itself. */
const mendRequest = ({ title, error }: Problem) => `${title} Find out why, and mend it.\n\n${error.split("\n\n", 1)[0]}`

/**
 * The banner takes both fields as they are, while mendRequest passes on the error just up to its
 * first blank line.
 */
interface Problem {
  title: string
  error: string
}

function problem(build: Build): Problem | undefined {
  // Both errors are read before either is tested, so a reactive caller depends on both. A compile
  // error wins over a render error.
  const [compiling, running] = [build.compileError(), build.renderError()]
  if (compiling) return { title: "This composition did not compile.", error: compiling }
  return running ? { title: "This composition stops with an error.", error: running } : undefined
}

/** Words on the frame of a vertical film stay within it. */
function besideFrame({ canvas, picture }: EditorProject): string | undefined {
  const frame = canvas()?.bounds(picture.scene()?.source ?? "")
  // Dividing by devicePixelRatio brings the width to CSS pixels: a frame.w of 800 at a ratio of 2
  // gives 400, and so a padding of calc(50% - 200px) on either side, which leaves 400px for the
  // words.
  const width = frame && frame.w / devicePixelRatio
  // Without a frame, or with a width of 120 or less, the result is undefined and no inline padding
  // is set.
  return width && width > LEAST_WORDS_PX ? `calc(50% - ${width / 2}px)` : undefined
}

const LEAST_WORDS_PX = 120
