/*
 * Draws a project's script: nothing until its state has been read, then either an offer to start
 * one or the bar, the misfit notice and the text editor, which all work on the same script object.
 * What is typed goes from the editor into the script's body, and an effect carries the body back
 * into the editor, so a revert or a reload shows up there too. Beats come with line numbers of the
 * whole file, while the editor holds the body alone, so their lines are shifted on the way in and
 * compared in shifted form on the way back.
 */
import { createEffect, createMemo, createSignal, on, onCleanup, onMount, Show } from "solid-js"
import { SCRIPT_FILE } from "../../../../shared/narration/narration"
import { askAgent } from "../../chat/session/agent-request"
import { openSettings } from "../../commands/settings/groups"
import { askedFileOf } from "../../project/asked-file"
import type { EditorProject } from "../../project/editor-project"
import { Button, IconButton } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import { HeadActions } from "../../ui/lists/head-actions"
import { MenuButton } from "../../ui/menu/menu-button"
import { Empty } from "../../ui/notices/empty"
import { Progress } from "../../ui/notices/progress"
import { SaveConflict } from "../../ui/notices/save-conflict"
import { createNarrationClip } from "./narration-clip"
import { clock, type ScriptView, voiceAction } from "./narration-time"
import { type Script, scriptOf } from "./script"
import styles from "./script-panel.module.css"
import type { ScriptText } from "./text/script-text"

/** The words of a narrated film, and the voice that reads them. */
export function ScriptPanel(props: { project: EditorProject }) {
  const script = scriptOf(props.project)
  // Whatever `follow` returns is run as the cleanup, so the following lasts just as long as the
  // panel is mounted.
  onMount(() => onCleanup(script.follow()))
  // A plain variable is enough: it is read when `Words` is created, which after a start comes only
  // once the script exists. For a script that was already there it stays false, and the editor
  // doesn't take the focus.
  let isStarted = false
  const start = () => {
    isStarted = true
    void script.start()
  }
  return (
    <Show when={script.state()}>
      {(state) => (
        <Show when={script.exists()} fallback={<NoScript start={start} />}>
          <HeadActions>
            <MenuButton
              icon="more"
              iconSize={15}
              title="More Script Actions"
              atEnd
              minWidth={210}
              items={() => [
                {
                  label: "Add Narration to Scene",
                  disabled: state().narration?.placed !== false,
                  // Within reach only while `placed` is exactly false: a state without `narration`
                  // disables the item as well.
                  run: () => void script.place(),
                },
                { label: `Open ${SCRIPT_FILE} as Code`, run: () => void askedFileOf(props.project)[1](SCRIPT_FILE) },
                { separator: true },
                { label: "Voiceover Settings...", run: openVoiceover },
              ]}
            />
          </HeadActions>
          <div class={styles.script}>
            <Bar script={script} state={state()} />
            <Misfit script={script} projectId={props.project.id} />
            <Words project={props.project} script={script} isStarted={isStarted} />
            <Show when={script.isStale()}>
              <SaveConflict
                file={SCRIPT_FILE}
                onOverwrite={() => void script.save(true)}
                onRevert={() => void script.revert()}
                onClose={script.dismiss}
              />
            </Show>
          </div>
        </Show>
      )}
    </Show>
  )
}

const openVoiceover = () => openSettings("Voiceover")

function NoScript(props: { start: () => void }) {
  return (
    <Empty
      icon="script"
      action={
        <>
          <p>Videos without narration don't need one. An agent can also write it for you.</p>
          <Button kind="primary" onClick={() => props.start()}>
            Start a Script
          </Button>
        </>
      }
    >
      A script is for narrated videos: explainers, tutorials, reviews. Write what the voice says, one paragraph per
      beat, and Pelmor reads it with your voiceover voice and keeps each beat's timing for the cut.
    </Empty>
  )
}

function Bar(props: { script: Script; state: ScriptView }) {
  // Label and enabled state come from one call, so they can't disagree. With 2 of 5 beats done it
  // gives "Voicing 3 of 5..." and a disabled button.
  const action = () => voiceAction(props.state, props.script.run())
  // A count of 0 is falsy, so the `Show` around it leaves out "0 new" altogether.
  const count = (asked: string) => props.state.beats.filter(({ state }) => state === asked).length
  // Without the test for beats, an empty script that isn't stale would wear the check mark.
  const isDone = () => !props.script.run() && !props.state.stale && props.state.beats.length > 0
  // The progress bar waits for a total, which is 0 until the first beat has been read: 0 / 0 would
  // be NaN. With 2 of 5 done its value is 0.4.
  return (
    <header class={styles.bar}>
      <div class={styles.facts}>
        <Voice voice={props.state.voice} />
        <Length seconds={props.state.seconds} target={props.state.meta.target} />
      </div>
      <Show when={props.state.error}>{(error) => <Warning text={error()} />}</Show>
      <div class={styles.facts}>
        <Button
          kind={action().isEnabled ? "primary" : "plain"}
          icon={isDone() ? "check" : "play"}
          disabled={!action().isEnabled}
          onClick={() => void props.script.voice()}
        >
          {action().label}
        </Button>
        <small>
          <Show when={count("new")}>{(number) => <span data-state="new">{number()} new</span>}</Show>
          <Show when={count("changed")}>{(number) => <span data-state="changed">{number()} changed</span>}</Show>
        </small>
      </div>
      <Show when={props.script.unsaved()}>{(why) => <Warning text={`Your last words are not saved. ${why()}`} />}</Show>
      <Show when={props.script.failure()}>{(failure) => <Warning text={failure()} />}</Show>
      <Show when={props.script.run()?.total ? props.script.run() : null}>
        {(run) => <Progress label="Voicing" value={run().done / run().total} />}
      </Show>
    </header>
  )
}

/** The film as it is cut, against the narration as it is read. */
function Misfit(props: { script: Script; projectId: string }) {
  const misfit = createMemo(props.script.misfit)
  // `found` is an accessor, so a click sends the request of the newest misfit, not of the one that
  // first made the notice appear.
  return (
    <Show when={misfit()}>
      {(found) => (
        <div class={styles.misfit} role="status">
          <p>{found().note}</p>
          <Button
            tip="Opens a chat with the request ready to send: to fit the cut to the narration"
            onClick={() => askAgent(props.projectId, found().request)}
          >
            Ask Agent
          </Button>
          <IconButton icon="close" label="Keep the Cut" onClick={props.script.keepCut} />
        </div>
      )}
    </Show>
  )
}

function Voice(props: { voice: ScriptView["voice"] }) {
  // The voice holds either an `id` or an `error`, and the key that is present decides between the
  // button and the warning.
  const usable = () => ("id" in props.voice ? props.voice : undefined)
  return (
    <Show when={usable()} fallback={<Warning text={"error" in props.voice ? props.voice.error : ""} />}>
      {(voice) => (
        <Button
          kind="quiet"
          icon="speaker"
          class={styles.voice}
          tip={`Reads with ${voice().id}. Change it in Settings > Voiceover.`}
          onClick={openVoiceover}
        >
          <span>{voice().label}</span>
        </Button>
      )}
    </Show>
  )
}

function Length(props: { seconds: number; target?: number }) {
  // A target of 0 counts as none, here and below. 84 seconds with a target of 90 read "About 1:24
  // of the 1:30 aimed for".
  const tip = () =>
    props.target ? `About ${clock(props.seconds)} of the ${clock(props.target)} aimed for` : "About how long it reads"
  return (
    <time data-tip={tip()}>
      {clock(props.seconds)}
      <Show when={props.target}>{(target) => <span> / {clock(target())}</span>}</Show>
    </time>
  )
}

function Warning(props: { text: string }) {
  return (
    <p class={styles.warning} data-tip={props.text}>
      <Icon name="warning" size={14} />
      {props.text}
    </p>
  )
}

function Words(props: { project: EditorProject; script: Script; isStarted: boolean }) {
  const { script } = props
  const clip = createNarrationClip(props.project, script.state)
  const [text, setText] = createSignal<ScriptText>()
  // The import below may finish after the panel has closed. Cleanup has run by then, so an editor
  // made that late would never be destroyed.
  let isGone = false
  onCleanup(() => {
    isGone = true
    text()?.destroy()
  })

  /** A beat's lines as the editor counts them, which doesn't show what stands in front. */
  const inBody = <Beat extends { line: number; endLine: number }>(beat: Beat): Beat => {
    const { bodyLine = 0 } = script.state() ?? {}
    return { ...beat, line: beat.line - bodyLine, endLine: beat.endLine - bodyLine }
  }
  // Matches a beat by its first line only; for its other lines this gives undefined, and opening
  // them does nothing.
  const beatOn = (line: number) => script.state()?.beats.find((beat) => inBody(beat).line === line)

  onMount(async () => {
    const { ScriptText } = await import("./text/script-text")
    if (isGone) return
    setText(
      new ScriptText(script.body(), {
        type: script.type,
        // Saves at once instead of after the typing delay. The result can be dropped, since a
        // failed save tells the person itself.
        save: () => void script.save(),
        open(line) {
          const beat = beatOn(line)
          // A beat without a start time leaves the playhead where it is.
          if (beat) clip.goTo(beat)
        },
      }),
    )
    // Whoever starts a script writes at once, and keys would edit the film.
    if (props.isStarted) text()?.focus()
  })
  // Runs once the editor exists and again on each change of the body, including those that the
  // editor's own typing made.
  createEffect(() => text()?.load(script.body()))
  // While words are ahead of the file, marks stay with the words that they were made for.
  createEffect(
    on([text, script.state], ([text, state]) => {
      // Typing alone doesn't run this, as `on` tracks just the editor and the state; the state
      // that follows a save does. Beats and `bodyLine` come from that same state, so the shift
      // fits the lines.
      if (text && state && script.isCurrent()) text.mark(state.beats.map(inBody))
    }),
  )
  // Between two beats, or while another scene is on show, no beat is playing and the editor gets
  // null; the -1 values never reach it. The shift reads the state, so the lit lines also move when
  // the front matter grows.
  createEffect(() => {
    const beat = clip.playing()
    const { line, endLine } = beat ? inBody(beat) : { line: -1, endLine: -1 }
    text()?.light(beat ? [line, endLine] : null)
  })
  // Empty until the import is done; `text` is a signal, so the editor's element appears by itself.
  return <div class={styles.text}>{text()?.dom}</div>
}
