/*
 * Draws the window's footer from signals that live elsewhere: what waits for the person, whether
 * an agent works, and, with a project open, its build, last step, frame size and rate. StatusBar
 * passes the open project to ProjectStatus, which passes its tools to Hint. Hint follows the
 * modifier keys on the whole window and asks statusHint for a sentence that fits the tool, the
 * held keys and the place. The signals are read inside small functions, so that a change redraws
 * the part that reads it.
 */
import { createSignal, onCleanup, onMount, Show } from "solid-js"
import { frameSize } from "../../../../runtime/scene/frame-size"
import { fpsLabel } from "../../../../shared/frame-rate"
import { bridge } from "../../../host/bridge"
import { chatList } from "../../chat/session/chat-list"
import { waitingChats } from "../../chat/session/waiting-chats"
import { currentProject } from "../../commands/command"
import { allWaiting } from "../../commands/room"
import { destination } from "../../export/destination"
import { exportShown, showAgent, showPanel } from "../../layout/shell"
import { editingText } from "../../monitor/view/monitor-view"
import type { EditorProject } from "../../project/editor-project"
import type { Tools } from "../../project/selection/tools"
import { SpeechStatus } from "../../speech/speech-status"
import { display } from "../../timeline/state/display"
import { Icon } from "../../ui/icon"
import { WaitingMark } from "../../ui/notices/waiting-mark"
import styles from "./status-bar.module.css"
import { type Modifiers, modifiersAfter, NO_MODIFIERS, statusHint } from "./status-hint"

/**
 * Looked up by the `kind` of the last step: an undo of a step labelled "Move" reads "Undid: Move".
 * A new kind needs a row here.
 */
const LAST_STEP = { edit: "Last edit", undo: "Undid", redo: "Redid" }

/** What the project is, what happened last, and what the tool in hand does. */
export function StatusBar() {
  const [agentCalls, setAgentCalls] = createSignal(0)
  // Each message replaces the count and is not added to it. What `on` returns is run as the
  // cleanup.
  onCleanup(bridge.on("mcp:activity", setAgentCalls))
  // A chat that runs but is pending does not count, so the bar can say "idle" while such a chat is
  // open.
  const isWorking = () =>
    agentCalls() > 0 ||
    chatList()
      .all()
      .some(({ running, pending }) => running && !pending)
  // In this case the Agent button gives way to the waiting notice, and the fallback draws nothing
  // either, because `isWorking()` is false.
  const isOnlyWaiting = () => !isWorking() && waitingChats().length > 0
  // A function and not one element: it is placed in two branches, and a DOM node can stand in one
  // place at a time.
  const words = () => (
    <>
      <Icon name="sparkle" size={14} />
      Agent {isWorking() ? "working" : "idle"}
    </>
  )
  return (
    <footer class={styles.bar}>
      <WaitingForYou />
      <Show
        when={!isOnlyWaiting() && Boolean(currentProject())}
        fallback={isWorking() && <span class={styles.busy}>{words()}</span>}
      >
        <button
          type="button"
          class={isWorking() ? styles.busy : styles.problems}
          data-tip="Open the Agent chat"
          onClick={() => showAgent("chat")}
        >
          {words()}
        </button>
      </Show>
      <SpeechStatus />
      <Show when={currentProject()} fallback={<Show when={!isWorking()}>Ready</Show>} keyed>
        {(project) => <ProjectStatus project={project} />}
      </Show>
    </footer>
  )
}

/** What waits for the person, wherever they are. */
function WaitingForYou() {
  // Three waiting give the text of the first and ", and 2 more"; one gives its text alone. With
  // none the result is undefined, which hides the whole notice.
  const text = () => {
    const [first, ...others] = allWaiting()
    return first && `${first.text}${others.length > 0 ? `, and ${others.length} more` : ""}`
  }
  return (
    <Show when={text()}>
      <button type="button" class={styles.waiting} data-tip="Go there" onClick={() => allWaiting()[0]?.show()}>
        <WaitingMark />
        <span role="status">{text()}</span>
      </button>
    </Show>
  )
}

function ProjectStatus(props: { project: EditorProject }) {
  // Taking the project out of the props reads it once. That holds because the keyed Show in
  // StatusBar builds a new ProjectStatus for another project.
  const { project } = props
  // Without a scene this is undefined, and the frame rate disappears together with the size.
  const size = () => {
    const scene = project.picture.scene()
    if (!scene) return undefined
    project.picture.follow(scene)
    const { width, height } = frameSize(scene)
    return `${width} × ${height}`
  }
  const lastStep = () => project.edits.undoState().last
  return (
    <>
      <button
        type="button"
        class={styles.problems}
        aria-label={project.build.compileError() ? "The source has a mistake" : "The source compiles"}
        data-wrong={project.build.compileError() ? "" : undefined}
        data-tip={project.build.compileError() ?? "The source compiles"}
        onClick={() => showPanel("left", "files")}
      >
        <Icon name="error" size={14} />
        {project.build.compileError() ? 1 : 0}
      </button>
      <Hint tools={project.tools} />
      <Show when={lastStep()}>
        {(step) => <span class={styles.step}>{`${LAST_STEP[step().kind]}: ${step().label}`}</span>}
      </Show>
      <Show when={size()}>
        <span>{size()}</span>
        <span>{fpsLabel(project.picture.fps())} fps</span>
      </Show>
    </>
  )
}

function Hint(props: { tools: Tools }) {
  // modifiersAfter makes a new object for each event. Comparing the fields keeps a plain pointer
  // move from working out the sentence again.
  const [held, setHeld] = createSignal<Modifiers>(NO_MODIFIERS, {
    equals: (a, b) => a.shift === b.shift && a.alt === b.alt && a.mod === b.mod,
  })
  onMount(() => {
    // One signal takes off all six listeners at once.
    const listening = new AbortController()
    const options = { signal: listening.signal, capture: true, passive: true }
    const read = (event: KeyboardEvent | PointerEvent) => setHeld(modifiersAfter(event))
    // Pointer events carry the modifier flags too, so a key pressed while another window had the
    // focus is noticed at the next move over this one.
    for (const event of ["keydown", "keyup", "pointermove", "pointerdown"] as const)
      addEventListener(event, read, options)
    // A key that is let go in another window would stay held.
    const release = () => setHeld(NO_MODIFIERS)
    addEventListener("blur", release, options)
    document.addEventListener("visibilitychange", release, options)
    onCleanup(() => listening.abort())
  })
  // Export is asked first, so it wins over text that is still being edited.
  const place = () => {
    if (exportShown()) return destination() === "youtube" ? "publish" : "export"
    return editingText() ? "text" : "editor"
  }
  const sentence = () =>
    statusHint({
      tool: props.tools.tool(),
      spaceHand: props.tools.spaceHand(),
      held: held(),
      isSnapping: display("snap"),
      place: place(),
    })
  return (
    <span class={styles.hint} data-tip={sentence()}>
      {sentence()}
    </span>
  )
}
