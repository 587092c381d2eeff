import { join, parse } from "node:path"
import { canceled, Failure } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { isWebAddress, srcFileName } from "../../shared/media/src-name"
import { readJson } from "../files/content/json"
import { folderName } from "../files/folders/folder-name"
import { useFolder } from "../files/folders/in-use"
import { ifUnreadable, ifUnusable } from "../files/if-missing"
import { ownFile, readOwn } from "../files/project/own-files"
import { serial } from "../files/serial"
import { writeFileAtomic } from "../files/writing/write-file"
import type { Sources } from "../library/sources"
import type { Tell } from "../processes/work"
import type { Projects } from "../projects/projects"
import { readProjectGlossary } from "./project-glossary"
import { speechOptions } from "./tools/speech-options"
import type { TimedTranscript, Transcriber } from "./transcriber"
import { transcribeWhole } from "./whole-file"

const FOLDER = "transcripts"

export interface CaptionUses {
  projects: Pick<Projects, "get" | "emit">
  sources: Pick<Sources, "resolveSrc">
  transcriber: Pick<Transcriber, "transcribe" | "missingBytes" | "findSpeech">
}

interface CaptionCall {
  language: string
  /** One of many sounds, which may as well be music: recognizers hear words in anything. */
  isUnsure?: boolean
  signal: AbortSignal
  tell: Tell
}

/** Gives a file with what is said in a project's recording, which is written into its library; null where nobody speaks. */
export function writeCaptionFile(
  uses: CaptionUses,
  project: string,
  src: string,
  call: CaptionCall,
): Promise<string | null> {
  return useFolder(uses.projects.get(project).dir, () => writeWords(uses, project, src, call))
}

async function writeWords(
  { projects, sources, transcriber }: CaptionUses,
  project: string,
  src: string,
  { language, isUnsure, ...call }: CaptionCall,
): Promise<string | null> {
  const written = await wordsOfVoiceover(sources, project, src)
  if (written) return written
  const { dir } = projects.get(project)
  const glossary = await readProjectGlossary(dir)
  const options = { ...speechOptions({ language }), glossary, ...call }
  const recording = await sources.resolveSrc(project, src)
  if (isUnsure && !(await hasSpeech(transcriber, recording, call.signal))) return null
  const transcript = await transcribeWhole(transcriber, recording, options)
  if (!transcript) return null
  // Recordings of the same name would be given the same file.
  const path = await serial(`transcripts#${dir}`, () => keep(dir, parse(srcFileName(src)).name, transcript))
  projects.emit("assets", project)
  return path
}

/** Where that can't be found out, somebody may speak. */
async function hasSpeech(
  transcriber: CaptionUses["transcriber"],
  recording: string,
  signal: AbortSignal,
): Promise<boolean> {
  try {
    return (await transcriber.findSpeech(recording, { signal })).length > 0
  } catch (error) {
    if (signal.aborted) throw canceled()
    return !(error instanceof Failure && error.code === "not-found")
  }
}

/** The bytes of the models that would be downloaded to caption these files. */
export async function captionDownload(
  { sources, transcriber }: CaptionUses,
  project: string,
  files: readonly string[],
  language: string,
): Promise<number> {
  const written = await Promise.all(files.map((src) => wordsOfVoiceover(sources, project, src)))
  return written.every(Boolean) ? 0 : transcriber.missingBytes(speechOptions({ language }))
}

/** What was read aloud from a text has its words beside it. They change with its sound, which a transcript wouldn't. */
async function wordsOfVoiceover(
  sources: CaptionUses["sources"],
  project: string,
  src: string,
): Promise<string | undefined> {
  if (isWebAddress(src) || !/\.wav$/i.test(src)) return undefined
  const beside = src.replace(/\.wav$/i, ".json")
  const path = await sources.resolveSrc(project, beside).catch(ifUnusable(undefined))
  const words = path && (await readJson<unknown>(path, undefined).catch(ifUnreadable(undefined)))
  return isRecord(words) && Array.isArray(words.segments) && typeof words.duration === "number" ? beside : undefined
}

/** People correct these files: one that says something else keeps its name. */
async function keep(dir: string, name: string, { segments, language }: TimedTranscript): Promise<string> {
  const text = JSON.stringify({ language, segments }, null, 2)
  for (let count = 1; ; count++) {
    const path = `${FOLDER}/${folderName(name)}${count === 1 ? "" : ` ${count}`}.json`
    const file = join("assets", path)
    const there = await readOwn(dir, file)
    if (there === null) await writeFileAtomic(await ownFile(dir, file), text)
    if (there === null || there === text) return path
  }
}
