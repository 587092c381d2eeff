/*
 * Draws the voiceover settings from one createVoiceover store: the default engine, its voice and
 * model, a key section for each keyed service and the custom server. The sections keep no copy of
 * what is chosen. They read the store's accessors and hand changes back through change, saveKey
 * and install, after which the store reads the engines again and the rows follow. Nothing shows
 * until the default engine is known.
 */
import { For, type JSX, Show } from "solid-js"
import { bridge } from "../../../host/bridge"
import { Setting, SettingControls, SettingNote } from "../../commands/settings/setting"
import { Button } from "../../ui/buttons/button"
import { Field } from "../../ui/fields/field"
import { TextBox } from "../../ui/fields/text/text-box"
import { TextField } from "../../ui/fields/text/text-field"
import { Select } from "../../ui/menu/select"
import { attempt } from "../../ui/toast"
import { KeyField } from "./key-field"
import { createSample } from "./sample"
import { createVoiceover, type Engine, type Voice, type Voiceover } from "./voiceover"
import styles from "./voiceover.module.css"

/** Services that read only with the key of an account. */
const KEYED: readonly string[] = ["elevenlabs", "cartesia", "gemini"]

/** Which voice reads when nobody names one, and the accounts and servers that it may come from. */
export function VoiceoverSettings() {
  const voiceover = createVoiceover()
  // Taking these apart keeps them live, because each is a function that reads its signals when it
  // is called.
  const { current, engines, engine, models, change } = voiceover
  // By name: each read brings new records, and a key that is being typed has to stay.
  const keyed = () => engines().flatMap(({ id }) => (KEYED.includes(id) ? id : []))
  // Without keyed, Show passes an accessor and keeps its children while the value stays truthy. A
  // refetch therefore updates the sections in place and typed text survives it. The custom entry
  // is asserted further down, so the list of engines has to hold it whenever it holds the default
  // one.
  return (
    <Show when={current()}>
      {(chosen) => (
        <>
          <Setting
            title="Engine"
            words="voice tts text to speech narration kokoro supertonic elevenlabs cartesia gemini"
          >
            <p>
              What reads a voiceover when you or an agent asks for one without naming a voice. Local engines are free
              and private; cloud engines sound most natural and use your own account.
            </p>
            <SettingControls>
              <Select
                title="Engine"
                value={chosen().id}
                options={engines().map((engine) => ({ value: engine.id, label: `${engine.label} (${place(engine)})` }))}
                onChange={(engine) => change({ engine })}
              />
              <EngineState engine={chosen()} install={voiceover.install} />
            </SettingControls>
            <p>{chosen().summary}</p>
          </Setting>
          <VoiceSetting voiceover={voiceover} engine={chosen()} />
          <Show when={models().length > 1}>
            <Setting title="Model" words="model quality version">
              <p>The {chosen().label} model for final reads. Drafts use the cheaper one where there is one.</p>
              <Select
                title="Model"
                value={models().find(({ id }) => id === chosen().model)?.id ?? models()[0]!.id}
                options={models().map(({ id, label }) => ({ value: id, label }))}
                onChange={(model) => change({ models: { [chosen().id]: model } })}
              />
            </Setting>
          </Show>
          <For each={keyed()}>{(id) => <KeySetting engine={engine(id)!} save={voiceover.saveKey} />}</For>
          <ServerSetting engine={engine("custom")!} voiceover={voiceover} />
        </>
      )}
    </Show>
  )
}

/**
 * The kind doesn't tell the custom server from the cloud services, so the id has to decide between
 * them.
 */
const place = ({ id, kind }: Engine) =>
  kind === "local" ? "on this computer" : id === "custom" ? "your server" : "cloud"

function EngineState(props: { engine: Engine; install: Voiceover["install"] }) {
  // Ready means something else by engine: for the custom server that an address is set, for a
  // cloud service that there is a key.
  const account = () => {
    const { id, ready } = props.engine
    if (id === "custom") return ready ? "Address set" : "No address set"
    return ready ? "Key saved" : "Needs an API key"
  }
  // The floor of 1 keeps a total of 0 from dividing by zero: 0 of 0 gives 0, and 30 of 120 gives
  // 25.
  const percent = ({ received, total }: NonNullable<Engine["download"]>) =>
    Math.round((received / Math.max(1, total)) * 100)
  return (
    <Show when={props.engine.kind === "local"} fallback={<SettingNote>{account()}</SettingNote>}>
      <Show when={props.engine.download} fallback={<Installed {...props} />}>
        {(download) => <SettingNote>{`Downloading... ${percent(download())}%`}</SettingNote>}
      </Show>
    </Show>
  )
}

/**
 * The button needs no state of its own. Install makes the store poll the engines, and EngineState
 * puts the percentage in place of this part as soon as the record carries a download.
 */
const Installed = (props: { engine: Engine; install: Voiceover["install"] }): JSX.Element => (
  <Show
    when={props.engine.installed}
    fallback={
      <>
        <Button onClick={() => props.install(props.engine)}>Download</Button>
        <SettingNote>Or it downloads on first use.</SettingNote>
      </>
    }
  >
    <SettingNote state="good">Installed</SettingNote>
  </Show>
)

function VoiceSetting(props: { voiceover: Voiceover; engine: Engine }) {
  // These can be taken once, as the store stays the same while the settings stand. The engine
  // changes, so it is read through props each time.
  const { voices, voiceError, change } = props.voiceover
  // The sample registers its cleanup with this component, so a sound stops when the section goes
  // away.
  const sample = createSample()
  const chosen = () => voices().find(({ id }) => id === props.engine.voice)
  // A custom server that is ready but gave neither voices nor an error gets a box for typing a
  // voice name in place of the list.
  const isNamed = () => props.engine.id === "custom" && props.engine.ready && !voiceError() && voices().length === 0
  // The patch names this engine alone, so the voices chosen for the others stay as they are.
  const choose = (voice: string) => change({ voices: { [props.engine.id]: voice } })
  const isPlaying = () => sample.state() === "playing"
  // A new sample starts only from idle. While one is being made the button is disabled, and while
  // one plays the same button stops it, which is why disabled also asks isPlaying.
  const canPlay = () =>
    sample.state() === "idle" && props.engine.voice !== "" && props.engine.ready && voiceError() === undefined
  // A voice with a preview address is played from there without asking the engine to read, so the
  // note is for cloud voices that have none. A chosen voice that isn't in the list counts as
  // having none.
  const costs = () =>
    props.engine.kind === "cloud" && props.engine.id !== "custom" && voices().length > 0 && !chosen()?.previewUrl
  return (
    <Setting title="Voice" words="voice speaker narrator sample preview">
      <p>The voice that engine reads with.</p>
      <SettingControls>
        <Show
          when={voices().length > 0}
          fallback={
            <Show when={isNamed()} fallback={<NoVoices error={voiceError()} isReady={props.engine.ready} />}>
              <TextBox
                label="Voice"
                placeholder="Voice name on your server"
                value={props.engine.voice}
                onKeyDown={({ key, currentTarget }) => key === "Enter" && currentTarget.blur()}
                onChange={({ currentTarget }) => choose(currentTarget.value.trim())}
              />
            </Show>
          }
        >
          <Select
            title="Voice"
            class={styles.voice}
            placeholder="Choose a voice"
            value={props.engine.voice}
            options={voices().map((voice) => ({ value: voice.id, label: voiceLabel(voice) }))}
            onChange={choose}
          />
        </Show>
        <Button
          icon={isPlaying() ? "stop" : "play"}
          tip="Play a sample of this voice"
          disabled={!isPlaying() && !canPlay()}
          onClick={() =>
            isPlaying() ? sample.stop() : sample.play(props.engine, props.engine.voice, chosen()?.previewUrl)
          }
        >
          {{ idle: "Play Sample", making: "Preparing...", playing: "Stop" }[sample.state()]}
        </Button>
      </SettingControls>
      <Show when={costs()}>
        <p>The sample is read by {props.engine.label} and uses a few of your credits.</p>
      </Show>
    </Setting>
  )
}

/**
 * No error means that the list is still awaited. For an engine that isn't ready the text is the
 * reason it can't be used yet, so it stays a plain note; for a ready one it is a real failure and
 * is announced as an alert.
 */
const NoVoices = (props: { error?: string; isReady: boolean }) => (
  <Show when={props.error} fallback={<SettingNote>Loading voices...</SettingNote>}>
    <span role={props.isReady ? "alert" : undefined}>
      <SettingNote state={props.isReady ? "warning" : undefined}>{props.error}</SettingNote>
    </span>
  </Show>
)

/**
 * Parts that are missing drop out together with their separators. A voice of one's own named Ada,
 * with "female", "en" and the description "Calm", reads "Ada · female, en · yours - Calm". A
 * description that only repeats the name is left off.
 */
function voiceLabel({ name, gender, language, own, description }: Voice): string {
  const kind = [gender, language].filter(Boolean).join(", ")
  const label = [name, kind, own && "yours"].filter(Boolean).join(" · ")
  return description && description !== name ? `${label} - ${description}` : label
}

function KeySetting(props: { engine: Engine; save: Voiceover["saveKey"] }) {
  return (
    <Setting title={`${props.engine.label} API Key`} words="key token secret account cloud">
      <p>
        Kept in your system keychain and sent only to {props.engine.label}. Agents never see it.{" "}
        <Show when={props.engine.keyUrl}>
          {(page) => (
            <Button kind="link" onClick={() => attempt(() => bridge.invoke("app:open-external", page()))}>
              Get a key
            </Button>
          )}
        </Show>
      </p>
      <KeyField engine={props.engine} save={props.save} />
    </Setting>
  )
}

function ServerSetting(props: { engine: Engine; voiceover: Voiceover }) {
  // Address and model each send only their own part of the custom settings, trimmed, with an empty
  // string for undefined. Any patch with a custom part also makes the store list voices and models
  // again, because another server may offer others.
  const { settings, change, saveKey } = props.voiceover
  return (
    <Setting title="Custom Server" words="openai compatible self hosted kokoro-fastapi chatterbox orpheus url server">
      <p>
        A text-to-speech server that answers OpenAI's <code>/v1/audio/speech</code>, such as Kokoro-FastAPI, Chatterbox
        or Orpheus, on this computer or your network.
      </p>
      <div class={styles.server}>
        <TextField
          label="Address"
          placeholder="http://localhost:8880/v1"
          value={settings()?.custom?.url}
          onChange={(url = "") => change({ custom: { url: url.trim() } })}
        />
        <TextField
          label="Model"
          placeholder="tts-1"
          value={settings()?.custom?.model}
          onChange={(model = "") => change({ custom: { model: model.trim() } })}
        />
        <Field label="Key">
          <KeyField engine={props.engine} save={saveKey} isOptional />
        </Field>
      </div>
    </Setting>
  )
}
