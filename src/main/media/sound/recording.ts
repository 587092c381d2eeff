import { appendFile, mkdtemp, readdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { basename, dirname, extname, join, parse } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { Failure } from "../../../shared/failure"
import { ifMissing, ifUnreadable } from "../../files/if-missing"
import { makeFolder } from "../../files/paths"
import { placeNew } from "../../files/project/made-files"
import { ownFile, ownFolder } from "../../files/project/own-files"
import { serial } from "../../files/serial"
import { COMPUTER } from "../../files/writing/write-file"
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
  const folder = await voiceOvers(projectDir)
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
/** One that is still being recorded gets a piece each second. */
const GROWS_WITHIN_MS = 5000
/** What another computer records may come with a delay, and by another clock. */
const COMES_WITHIN_MS = 60 * 60_000

/** Adds the next piece to a take that is being recorded. */
export function keepTake(projectDir: string, take: string, bytes: Uint8Array): Promise<void> {
  return inTake(projectDir, nameOf(take), async (file) => {
    await makeFolder(dirname(file))
    await appendFile(file, bytes)
  })
}

/** For a take that was saved, or that nobody wants. */
export function dropTake(projectDir: string, take: string): Promise<void> {
  return inTake(projectDir, nameOf(take), (file) => rm(file, { force: true }))
}

const nameOf = (take: string) => `${basename(take)}.${COMPUTER}.wav`

async function inTake<T>(projectDir: string, name: string, work: (file: string) => Promise<T>): Promise<T> {
  const file = join(TAKES, name)
  return serial(join(projectDir, file), async () => work(await ownFile(projectDir, file)))
}

/** Saves the takes during which the app ended; gives where the library has them. */
export async function recoverTakes(projectDir: string): Promise<string[]> {
  const folder = await ownFolder(projectDir, TAKES)
  const names = await readdir(folder).catch(ifUnreadable([]))
  const saved = await Promise.all(
    names.map(async (name) => {
      try {
        const size = await sizeAtEnd(await ownFile(projectDir, join(TAKES, name)))
        return size === undefined
          ? undefined
          : await inTake(projectDir, name, (file) => recover(projectDir, file, size))
      } catch (error) {
        log("warn", `[recording] ${join(folder, name)} stays where it is: ${(error as Error).message}`)
      }
    }),
  )
  return saved.filter((lib) => lib !== undefined)
}

/** How long a take has become; nothing while it is still recorded, in another window or on another computer. */
async function sizeAtEnd(file: string): Promise<number | undefined> {
  const { size, mtimeMs } = await stat(file)
  const stillMs = Date.now() - mtimeMs
  if (!file.endsWith(nameOf(""))) return stillMs > COMES_WITHIN_MS ? size : undefined
  if (stillMs < GROWS_WITHIN_MS) await sleep(GROWS_WITHIN_MS)
  return size
}

async function recover(projectDir: string, file: string, size: number): Promise<string | undefined> {
  const now = await stat(file).catch(ifMissing(undefined))
  if (now?.size !== size) return undefined
  if ((await probe(file)).duration) {
    const { lib } = await saveRecording(projectDir, await readFile(file))
    await rm(file)
    return lib
  }
  // Somebody may have spoken all the same, and other programs may find it.
  if (size > 0) return placeNumbered(file, await voiceOvers(projectDir))
  await rm(file)
}

async function convert(recorded: string, take: string, earlyS: number): Promise<void> {
  const cut = `atrim=start=${Math.max(0, earlyS).toFixed(4)}`
  await ffmpeg(["-i", recorded, "-vn", "-af", cut, "-ar", "48000", "-c:a", "pcm_s16le", take], {
    signal: AbortSignal.timeout(CONVERT_WITHIN_MS),
  })
}

async function place(take: string, folder: string): Promise<Take> {
  const { duration } = await probe(take)
  if (!duration) throw new Failure("failed", "the recording is empty")
  return { lib: await placeNumbered(take, folder), duration }
}

/** Moves a take to the lowest free number, and gives where the library has it. */
function placeNumbered(take: string, folder: string): Promise<string> {
  return serial(`voiceover:${folder}`, async () => {
    const taken = new Set((await readdir(folder)).map((name) => parse(name).name))
    let number = 1
    while (taken.has(`Voice-over ${number}`)) number++
    const path = placeNew(take, join(folder, `Voice-over ${number}${extname(take)}`))
    return `voiceover/${basename(path)}`
  })
}

async function voiceOvers(projectDir: string): Promise<string> {
  const folder = join(projectDir, "assets", "voiceover")
  await makeFolder(folder)
  return folder
}
