/*
 * Lets someone paste, replace or remove the API key of an engine. Typed text lives in a local
 * signal and goes out through props.save. A stored key is never shown: the engine record tells
 * only where its key comes from, and that picks the placeholder, the note and whether Remove is
 * offered. Remove saves an empty key and stands for a saved key or one to be entered again, not
 * for one from the environment.
 */
import { createSignal, Show } from "solid-js"
import { SettingControls, SettingNote } from "../../commands/settings/setting"
import { Button } from "../../ui/buttons/button"
import { TextBox } from "../../ui/fields/text/text-box"
import type { Engine, Voiceover } from "./voiceover"
import styles from "./voiceover.module.css"

/** Takes the key of an account. The main process keeps it and never gives it back. */
export function KeyField(props: { engine: Engine; save: Voiceover["saveKey"]; isOptional?: boolean }) {
  const [key, setKey] = createSignal("")
  const source = () => props.engine.key

  async function save(): Promise<void> {
    // Enter gets here without the disabled check of the button, so blank text is stopped here too.
    // The box is emptied only when the save answers true; after a failure the text stays for
    // another try.
    if (key().trim() && (await props.save(props.engine, key()))) setKey("")
  }

  return (
    <SettingControls>
      <TextBox
        type="password"
        class={styles.key}
        label={`${props.engine.label} API key`}
        placeholder={source() === "saved" ? "Paste a new key to replace it" : "Paste the key"}
        value={key()}
        onInput={({ currentTarget }) => setKey(currentTarget.value)}
        onKeyDown={({ key }) => key === "Enter" && void save()}
      />
      <Button disabled={!key().trim()} onClick={save}>
        Save
      </Button>
      <Show when={source() === "saved" || source() === "reenter"}>
        <Button onClick={() => props.save(props.engine, "")}>Remove</Button>
      </Show>
      <KeySource source={source()} isOptional={props.isOptional} />
    </SettingControls>
  )
}

function KeySource(props: { source: Engine["key"]; isOptional?: boolean }) {
  const none = { text: props.isOptional ? "No key (optional)" : "No key", state: undefined }
  const said = () => (props.source ? SOURCES[props.source] : none)
  return <SettingNote state={said().state}>{said().text}</SettingNote>
}

const SOURCES = {
  saved: { text: "Key saved", state: "good" },
  environment: { text: "Using the key from the environment", state: "good" },
  reenter: {
    text: "Paste the key again: Pelmor no longer keeps keys in the macOS Keychain",
    state: "warning",
  },
} as const
