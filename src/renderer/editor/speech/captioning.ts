/*
 * Turns the speech in clips into caption elements. captionClips has each distinct file transcribed
 * in turn and publishes its progress in the captioning signal, then insertCaptions writes one
 * element for each clip whose file gave a transcript. The film can be edited while this runs, so
 * the clips are followed from the start and asked for again just before writing. Cancelling and
 * failing both end in the catch.
 */
import { createSignal } from "solid-js"
import type { CaptionPresetName } from "../../../runtime/captions/presets"
import { srcFileName } from "../../../shared/media/src-name"
import { counted } from "../../../shared/numbers"
import { landed, pendingAddress } from "../../../shared/source/address"
import type { InsertEdit } from "../../../shared/source/edits"
import { newId } from "../../../shared/source/element-id"
import { stageText } from "../../../shared/speech/stages"
import { bridge } from "../../host/bridge"
import { inTurn } from "../actions/in-turn"
import type { EditorProject } from "../project/editor-project"
import { errText, notify } from "../ui/toast"
import { followClips, type SpokenClip } from "./spoken-clips"

// Captions are made of what clips say, one file after another. They follow their clips, so that they stay in time
// whatever is cut.

interface Captioning {
  /** What it does now. */
  text: string
  /** From 0 to 1, where that is known. */
  share?: number
  cancel(): void
}

const [captioning, setCaptioning] = createSignal<Captioning | null>(null)

/** The captions that are being made. */
export { captioning }

export interface Wish {
  /** A code, or "auto". */
  language: string
  preset: CaptionPresetName
}

export async function captionClips(
  project: EditorProject,
  clips: readonly SpokenClip[],
  { language, preset }: Wish,
): Promise<void> {
  // Ties the progress events and the cancel request to this run.
  const job = newId()
  let isCanceled = false
  const cancel = () => {
    // Set before the request goes out, so that the error which ends the run is taken for a cancel
    // whatever its code is.
    isCanceled = true
    void bridge.invoke("media:cancel-transcribe", job)
  }
  const files = [...new Set(clips.map(({ src }) => src))]
  // Following has to begin before the first file is read, or cuts made during the transcription
  // would be lost on it.
  const clipsNow = followClips(project.picture, clips)
  const transcripts = new Map<string, string>()
  let file = ""
  // Events of other jobs are ignored by their id. A total of 0 or none is passed on instead of
  // being divided by; 3 of 12 gives a share of 0.25.
  const stopHearing = bridge.on("media:transcribing", (told, { stage, done = 0, total }) => {
    const text = `${srcFileName(file)}: ${stageText({ stage })}`
    if (told === job) setCaptioning({ text, share: total && done / total, cancel })
  })
  try {
    // The loop assigns the variable declared outside it, which the progress listener reads to name
    // the current file.
    for (file of files) {
      setCaptioning({ text: srcFileName(file), cancel })
      const transcript = await bridge.invoke("media:transcribe", project.id, file, language, job, files.length > 1)
      if (transcript) transcripts.set(file, transcript)
    }
    // A clip that is being cut just now gets them for both halves.
    await inTurn(() => insertCaptions(project, clipsNow(), transcripts, preset))(project)
  } catch (error) {
    const isOver = isCanceled || (error as { code?: string }).code === "canceled"
    if (isOver) notify("No captions were made. What was read is kept for the next time.")
    else notify(`The captions could not be made: ${errText(error)}`, "error")
  } finally {
    // Runs after success, failure and cancel alike. If the signal stayed set, askForCaptions would
    // keep saying that captions are being made.
    stopHearing()
    setCaptioning(null)
  }
}

async function insertCaptions(
  { edits, selection }: EditorProject,
  clips: readonly SpokenClip[],
  transcripts: ReadonlyMap<string, string>,
  preset: CaptionPresetName,
): Promise<void> {
  // Two clips of one file give two inserts with the same transcript, each following its own clip.
  // A clip without a transcript gives none.
  const inserts = clips.flatMap(({ id, parent, src }): InsertEdit[] => {
    const transcript = transcripts.get(src)
    const props = { src: transcript, follow: id, preset }
    return transcript ? [{ kind: "insert", parent, tag: "captions", source: pendingAddress(), props }] : []
  })
  if (inserts.length === 0) {
    // No transcripts at all means that no speech was found; otherwise the clips that had some are
    // gone.
    const isSilent = transcripts.size === 0
    notify(isSilent ? "Nobody speaks in these clips, as far as can be heard." : "The clips left the film meanwhile.")
    return
  }
  const result = await edits.write(inserts, undefined, "Add captions")
  if (!result) return
  selection.set(landed(result))
  notify(`${counted(inserts.length, "clip")} ${inserts.length === 1 ? "has" : "have"} captions now.`)
}
