import { mkdtemp, readdir, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { Failure } from "../../../shared/failure"
import { makeFolder } from "../../files/paths"
import { serial } from "../../files/serial"
import { ffmpeg } from "../ffmpeg"
import { probe } from "../probe"

const CONVERT_WITHIN_MS = 5 * 60_000

export interface Take {
  /** Where the library has it. */
  lib: string
  /** Seconds. */
  duration: number
}

/**
 * Stores a voice-over take, given as the editor recorded it. Such a recording states no length, so every probe of it
 * would be wrong: it becomes a plain WAV before anything refers to it.
 */
export async function saveRecording(projectDir: string, bytes: Uint8Array): Promise<Take> {
  const folder = join(projectDir, "assets", "voiceover")
  await makeFolder(folder)
  await makeFolder(join(projectDir, ".pelmor"))
  // On the same disk as the assets, so that the take appears there whole or not at all.
  const work = await mkdtemp(join(projectDir, ".pelmor", "take-"))
  try {
    const [recorded, take] = [join(work, "take.webm"), join(work, "take.wav")]
    await writeFile(recorded, bytes)
    await ffmpeg(["-i", recorded, "-vn", "-ar", "48000", "-c:a", "pcm_s16le", take], {
      signal: AbortSignal.timeout(CONVERT_WITHIN_MS),
    })
    const { duration } = await probe(take)
    if (!duration) throw new Failure("failed", "the recording is empty")
    return { lib: `voiceover/${await place(take, folder)}`, duration }
  } finally {
    await rm(work, { recursive: true, force: true })
  }
}

/** Moves a take to the lowest free number. */
function place(take: string, folder: string): Promise<string> {
  return serial(`voiceover:${folder}`, async () => {
    const taken = await readdir(folder)
    let number = 1
    while (taken.includes(`Voice-over ${number}.wav`)) number++
    const name = `Voice-over ${number}.wav`
    await rename(take, join(folder, name))
    return name
  })
}
