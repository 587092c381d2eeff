import { createResource, type JSX, Show } from "solid-js"
import type { Answered } from "../../../main/ipc/channels"
import { bridge } from "../../host/bridge"
import { Button } from "../ui/buttons/button"
import { Progress } from "../ui/notices/progress"
import { downloadText, percent, sizeText } from "./download-text"
import { modelDownload } from "./model-download"
import styles from "./model-rows.module.css"

// The speech models in the settings: what they are for, and how their download stands.

type Status = Answered<"app:transcriber">

export function SpeechModelRow() {
  return (
    <ModelRow
      text={({ models }) => (
        <>
          Captions and transcripts are made on this computer with NVIDIA Parakeet (
          {sizeText(models.reduce((sum, { expectedBytes }) => sum + expectedBytes, 0))}, downloaded once). Your audio
          never leaves the computer.
        </>
      )}
      state={({ installed, progress, queued }) => ({ installed, queued, downloading: progress?.languages === false })}
    />
  )
}

export function LanguagesRow() {
  return (
    <ModelRow
      pack="languages"
      text={({ languages }) => (
        <>
          Optional. Lets transcripts cover 99 languages and tell speakers apart, also on this computer (
          {sizeText(languages.expectedBytes)}, downloaded once).
        </>
      )}
      state={({ languages }) => languages}
    />
  )
}

function ModelRow(props: {
  pack?: "languages"
  text: (status: Status) => JSX.Element
  state: (status: Status) => { installed: boolean; downloading: boolean; queued: boolean }
}) {
  // What is installed changes where a download ends and another one begins.
  const [status, { mutate }] = createResource(
    () => `${modelDownload()?.languages}`,
    () => bridge.invoke("app:transcriber"),
  )
  const failure = ({ failure }: Status) =>
    failure?.languages === (props.pack === "languages")
      ? `${failure.message} Try again: it goes on where it was.`
      : null
  const ask = async (channel: "app:install-transcriber" | "app:cancel-transcriber") =>
    void mutate(await bridge.invoke(channel, props.pack))
  return (
    <Show when={status.latest}>
      {(now) => {
        const state = () => props.state(now())
        const progress = () => (state().downloading ? (modelDownload() ?? now().progress) : null)
        return (
          <>
            <p>{props.text(now())}</p>
            <div class={styles.state}>
              <Show when={state().installed}>
                <span class={styles.installed}>Installed</span>
              </Show>
              <Show when={!state().installed && !state().downloading && !state().queued}>
                <Button onClick={() => ask("app:install-transcriber")}>Download</Button>
                <span>{failure(now()) ?? "Not installed"}</span>
              </Show>
              <Show when={!state().installed && (state().downloading || state().queued)}>
                <Show when={progress()}>
                  {(download) => (
                    <span class={styles.progress}>
                      <Progress label="Download progress" value={percent(download()) / 100} />
                    </span>
                  )}
                </Show>
                <Button onClick={() => ask("app:cancel-transcriber")}>Cancel</Button>
                <span>{progress() ? downloadText(progress()!) : "Waiting for the other download to finish"}</span>
              </Show>
            </div>
          </>
        )
      }}
    </Show>
  )
}
