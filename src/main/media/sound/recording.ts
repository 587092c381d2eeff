import { appendFile, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { basename, dirname, extname, join, parse } from "node:path"
import { Failure } from "../../../shared/failure"
import { ifUnreadable } from "../../files/if-missing"
import { placeNew } from "../../files/made-files"
import { ownFile, ownFolder } from "../../files/own-files"
import { makeFolder } from "../../files/paths"
import { serial } from "../../files/serial"
import { log } from "../../log/log"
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
 * Stores a voice-over take, given as the editor recorded it. Such a recording states no length, so it becomes a plain WAV
 * before anything refers to it. Where that fails, as on a disk that is almost full, it stays as it came: nobody can speak
 * it again. So much of its beginning was recorded before the scene was heard, and is cut off.
 */
export async function saveRecording(projectDir: string, bytes: Uint8Array, earlyS = 0): Promise<Take> {
  const folder = join(projectDir, "assets", "voiceover")
  await makeFolder(folder)
  const data = await ownFolder(projectDir, ".pelmor")
  await makeFolder(data)
  // On the same disk as the assets, so that the take appears there whole or not at all.
  const work = await mkdtemp(join(data, "take-"))
  try {
    const type = Buffer.from(bytes.subarray(0, 4)).toString("latin1") === "RIFF" ? "wav" : "webm"
    const [recorded, take] = [join(work, `recorded.${type}`), join(work, "take.wav")]
    await writeFile(recorded, bytes)
    return await convert(recorded, take, earlyS)
      .then(() => place(take, folder))
      .catch(async (error) => {
        await rm(take, { force: true })
        return place(recorded, folder).catch(() => {
          throw error
        })
      })
  } finally {
    await rm(work, { recursive: true, force: true })
  }
}

/** While a take is recorded, what there is of it grows in here. */
const TAKES = join(".pelmor", "takes")

/** Adds the next piece to a take that is being recorded. */
export function keepTake(projectDir: string, take: string, bytes: Uint8Array): Promise<void> {
  return inTake(projectDir, take, async (file) => {
    await makeFolder(dirname(file))
    await appendFile(file, bytes)
  })
}

/** For a take that was saved, or that nobody wants. */
export function dropTake(projectDir: string, take: string): Promise<void> {
  return inTake(projectDir, take, (file) => rm(file, { force: true }))
}

async function inTake(projectDir: string, take: string, work: (file: string) => Promise<void>): Promise<void> {
  const file = join(TAKES, `${basename(take)}.webm`)
  return serial(join(projectDir, file), async () => work(await ownFile(projectDir, file)))
}

/** Saves the takes during which the app ended; gives where the library has them. */
export async function recoverTakes(projectDir: string): Promise<string[]> {
  const saved: string[] = []
  const folder = await ownFolder(projectDir, TAKES)
  for (const name of await readdir(folder).catch(ifUnreadable([]))) {
    const file = join(folder, name)
    try {
      await ownFile(projectDir, join(TAKES, name))
      if ((await probe(file)).duration) saved.push((await saveRecording(projectDir, await readFile(file))).lib)
      await rm(file)
    } catch (error) {
      log("warn", `[recording] ${file} stays where it is: ${(error as Error).message}`)
    }
  }
  return saved
}

async function convert(recorded: string, take: string, earlyS: number): Promise<void> {
  const cut = `atrim=start=${Math.max(0, earlyS).toFixed(4)}`
  await ffmpeg(["-i", recorded, "-vn", "-af", cut, "-ar", "48000", "-c:a", "pcm_s16le", take], {
    signal: AbortSignal.timeout(CONVERT_WITHIN_MS),
  })
}

/** Moves a take to the lowest free number. */
async function place(take: string, folder: string): Promise<Take> {
  const { duration } = await probe(take)
  if (!duration) throw new Failure("failed", "the recording is empty")
  return serial(`voiceover:${folder}`, async () => {
    const taken = new Set((await readdir(folder)).map((name) => parse(name).name))
    let number = 1
    while (taken.has(`Voice-over ${number}`)) number++
    const path = placeNew(take, join(folder, `Voice-over ${number}${extname(take)}`))
    return { lib: `voiceover/${basename(path)}`, duration }
  })
}
