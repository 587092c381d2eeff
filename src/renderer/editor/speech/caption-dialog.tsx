/*
 * Asks for the spoken language and the look before captions are made. askForCaptions finds the
 * clips and puts them with their project into the asked signal, and the dialog stands for as long
 * as that signal holds something. Submitting hands the clips and both choices to captionClips. The
 * choices belong to the module, not to the dialog, so the next one opens with them.
 */
import { createResource, createSignal, Show } from "solid-js"
import { CAPTION_PRESETS, type CaptionPresetName } from "../../../runtime/captions/presets"
import { counted } from "../../../shared/numbers"
import { languageName, WHISPER_LANGUAGES } from "../../../shared/speech/languages"
import { bridge } from "../../host/bridge"
import { filesBelow } from "../../host/media/named-files"
import { currentProject } from "../commands/command"
import type { EditorProject } from "../project/editor-project"
import { Button } from "../ui/buttons/button"
import { Dialog } from "../ui/dialog/dialog"
import { Select } from "../ui/menu/select"
import { onFirstUse } from "../ui/on-first-use"
import { createStored } from "../ui/stored"
import { attempt, notify } from "../ui/toast"
import styles from "./caption-dialog.module.css"
import { captionClips, captioning } from "./captioning"
import { sizeText } from "./download-text"
import { type SpokenClip, spokenClips } from "./spoken-clips"

const LOOKS: Record<CaptionPresetName, string> = {
  whisper: "Subtitles: whole phrases at the foot of the picture",
  classic: "Classic: a word or two in the middle",
  spotlight: "Spotlight: large words, the spoken one lit",
  punch: "Punch: upper case, the spoken line in colour",
  paper: "Paper: two light lines, the spoken word heavier",
  cascade: "Cascade: lines at the lower left that fill up",
  stark: "Stark: one word against what is behind it",
}

/**
 * English comes first, then detection, then the others in the order of their labels, not of their
 * codes. English is filtered out of the rest so that it isn't listed twice.
 */
const languages = onFirstUse(() => [
  { value: "en", label: languageName("en") },
  { value: "auto", label: "Find out" },
  ...[...WHISPER_LANGUAGES]
    .filter((code) => code !== "en")
    .map((code) => ({ value: code, label: languageName(code) }))
    .sort((a, b) => a.label.localeCompare(b.label)),
])

const [language, setLanguage] = createStored("pelmor:caption-language", "en", isLanguage)
const [look, setLook] = createStored<CaptionPresetName>("pelmor:caption-look", "whisper", isLook)

interface Asked {
  project: EditorProject
  clips: SpokenClip[]
}

const [asked, setAsked] = createSignal<Asked | null>(null)

/** Asks how the captions shall be, unless there is nothing to make them of. */
export async function askForCaptions(project: EditorProject): Promise<void> {
  // Either may be absent; then there is nothing to wait for and the search for clips goes ahead.
  const [mount, scene] = [project.picture.mount(), project.picture.scene()]
  // Just after a film was opened it isn't known yet which of its files have sound.
  const isEarly = mount && scene && filesBelow(scene).some(({ src }) => !mount.media.info(src))
  // Waits until the media of the scene is known, and gives up without asking if that fails.
  if (isEarly && !(await attempt(() => mount.media.settle(scene)))) return
  // Another project may have been opened during the wait, and the dialog would then ask about
  // clips of the one before.
  if (currentProject() !== project) return
  // Looked up after the wait, because a clip whose sound isn't known yet could be missed. A job
  // that is under way is reported before the clips are considered, so a second one isn't begun
  // from here.
  const clips = spokenClips(project.picture, project.selection)
  if (captioning()) notify("Captions are being made already. The status bar shows how far they are.")
  else if (clips.length > 0) setAsked({ project, clips })
  else notify("No clip here has sound without captions.", "error")
}

/** Stands once in the window, above every page. */
export function CaptionDialog() {
  // Keyed builds the form anew for each request. HowToCaption takes its props apart once and
  // wouldn't notice other clips later.
  return (
    <Show when={asked()} keyed>
      {(now) => <HowToCaption {...now} />}
    </Show>
  )
}

function HowToCaption({ project, clips }: Asked) {
  // Several clips may be cut from one file, which counts once when the size of the download is
  // asked for.
  const files = [...new Set(clips.map(({ src }) => src))]
  // Asked again whenever the language changes, as the models needed may differ. The note about the
  // download appears only for an answer that isn't empty or 0.
  const [download] = createResource(language, (spoken) =>
    bridge.invoke("media:transcribe-download", project.id, files, spoken),
  )
  const close = () => setAsked(null)
  // The dialog closes before the work starts and doesn't wait for it: captionClips reports its
  // progress and its failures itself.
  const make = () => {
    close()
    void captionClips(project, clips, { language: language(), preset: look() })
  }
  return (
    <Dialog
      title="Caption Speech"
      width={460}
      onClose={close}
      onSubmit={make}
      buttons={
        <>
          <Button onClick={close}>Cancel</Button>
          <Button type="submit" kind="primary">
            Make Captions
          </Button>
        </>
      }
    >
      <div class={styles.rows}>
        <span>Spoken language</span>
        <Select title="Spoken language" value={language()} options={languages()} onChange={setLanguage} />
        <span>Look</span>
        <Select
          title="Look"
          value={look()}
          options={Object.entries(LOOKS).map(([value, label]) => ({ value: value as CaptionPresetName, label }))}
          onChange={setLook}
        />
      </div>
      <p class={styles.note}>
        What is said in {counted(clips.length, "clip")} becomes captions that stay in time with{" "}
        {clips.length === 1 ? "it" : "them"}, whatever you cut. Speech is read on this computer; your sound never leaves
        it.
        <Show when={download.latest}>
          {(bytes) => <> The first time, {sizeText(bytes())} of speech models are downloaded.</>}
        </Show>
      </p>
    </Dialog>
  )
}

/**
 * "auto" is no language code, so it is let through by name. String() allows the lookup for a value
 * of any type.
 */
function isLanguage(value: unknown): value is string {
  return value === "auto" || WHISPER_LANGUAGES.has(String(value))
}

/**
 * Only own keys count, so an inherited name such as "toString" doesn't pass as a look.
 */
function isLook(value: unknown): value is CaptionPresetName {
  return typeof value === "string" && Object.hasOwn(CAPTION_PRESETS, value)
}
