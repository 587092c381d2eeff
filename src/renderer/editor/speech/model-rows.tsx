/*
 * Shows a settings row for the speech model and one for the pack of languages and speakers, with
 * size, state and a button to download or cancel. Both are the same ModelRow: each fetches the
 * whole status, and its state prop picks the part that concerns it. Progress in between comes from
 * the shared modelDownload signal. The answer to a pressed button becomes the row's new status.
 */
import { createResource, type JSX, Show } from "solid-js"
import type { Answered } from "../../../main/ipc/channels"
import { bridge } from "../../host/bridge"
import { Setting, SettingControls, SettingNote } from "../commands/settings/setting"
import { Button } from "../ui/buttons/button"
import { Progress } from "../ui/notices/progress"
import { downloadText, percent, sizeText } from "./download-text"
import { modelDownload } from "./model-download"
import styles from "./model-rows.module.css"

// The speech models in the settings: what they are for, and how their download stands.

type Status = Answered<"app:transcriber">

/**
 * The speech model takes a running download for its own only when languages is exactly false. With
 * no download it is undefined, which must not count. The pack has a state of its own in the status
 * and passes it on unchanged.
 */
export const SpeechModels = () => (
  <>
    <ModelRow
      title="Speech Model"
      words="captions transcript parakeet speech download model"
      text={({ models }) => (
        <>
          Captions and transcripts are made on this computer with NVIDIA Parakeet (
          {sizeText(models.reduce((sum, { expectedBytes }) => sum + expectedBytes, 0))}, downloaded once). Your audio
          never leaves the computer.
        </>
      )}
      state={({ installed, progress, queued }) => ({ installed, queued, downloading: progress?.languages === false })}
    />
    <ModelRow
      title="Languages and Speakers"
      words="captions whisper language speaker diarization download model"
      pack="languages"
      text={({ languages }) => (
        <>
          Optional. Lets transcripts cover 99 languages and tell speakers apart, also on this computer (
          {sizeText(languages.expectedBytes)}, downloaded once).
        </>
      )}
      state={({ languages }) => languages}
    />
  </>
)

/**
 * The source of the status resource is a string, "undefined" while nothing downloads. It is thus
 * never falsy, which would keep the resource from fetching, and it stays the same while bytes
 * arrive, so progress alone doesn't ask for the status again.
 */
function ModelRow(props: {
  title: string
  words: string
  /**
   * Goes along with both requests and tells whose failure is whose. A row without it stands for
   * the speech model.
   */
  pack?: "languages"
  text: (status: Status) => JSX.Element
  state: (status: Status) => { installed: boolean; downloading: boolean; queued: boolean }
}) {
  // What is installed changes where a download ends and another one begins.
  const [status, { mutate }] = createResource(
    () => `${modelDownload()?.languages}`,
    () => bridge.invoke("app:transcriber"),
  )
  // Without a failure the left side is undefined, which equals neither true nor false, so both
  // rows get null. Otherwise the failure shows only in the row that it belongs to.
  const failure = ({ failure }: Status) =>
    failure?.languages === (props.pack === "languages")
      ? `${failure.message} Try again: it goes on where it was.`
      : null
  // The answer is put in with mutate, so the row changes without fetching the status once more.
  const ask = async (channel: "app:install-transcriber" | "app:cancel-transcriber") =>
    void mutate(await bridge.invoke(channel, props.pack))
  return (
    <Setting title={props.title} words={props.words}>
      <Show when={status.latest}>
        {(now) => {
          const state = () => props.state(now())
          // The signal is shared by both rows, so it is read only while this row is the one
          // downloading; a queued row would otherwise show the bytes of the other. Until the first
          // event arrives, the progress in the status fills in. Null makes the row say that it
          // waits.
          const progress = () => (state().downloading ? (modelDownload() ?? now().progress) : null)
          return (
            <>
              <p>{props.text(now())}</p>
              <SettingControls>
                <Show when={state().installed}>
                  <SettingNote state="good">Installed</SettingNote>
                </Show>
                <Show when={!state().installed && !state().downloading && !state().queued}>
                  <Button onClick={() => ask("app:install-transcriber")}>Download</Button>
                  <SettingNote>{failure(now()) ?? "Not installed"}</SettingNote>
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
                  <SettingNote>
                    {progress() ? downloadText(progress()!) : "Waiting for the other download to finish"}
                  </SettingNote>
                </Show>
              </SettingControls>
            </>
          )
        }}
      </Show>
    </Setting>
  )
}
