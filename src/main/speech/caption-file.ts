import { join, parse } from "node:path"
import { srcFileName } from "../../shared/media/src-name"
import { folderName } from "../files/folder-name"
import { ownFile, readOwn } from "../files/own-files"
import { writeFileAtomic } from "../files/write-file"
import type { Tell } from "../hosts/work"
import type { Sources } from "../library/sources"
import type { Projects } from "../projects/projects"
import { readProjectGlossary } from "./glossary/project-glossary"
import { speechOptions } from "./tools/speech-options"
import type { TimedTranscript, Transcriber } from "./transcriber"
import { transcribeWhole } from "./whole-file"

const FOLDER = "transcripts"

export interface CaptionUses {
  projects: Pick<Projects, "get" | "emit">
  sources: Pick<Sources, "resolveSrc">
  transcriber: Pick<Transcriber, "transcribe">
}

/** Writes what is said in a project's recording into its library, and gives the path there; null where nobody speaks. */
export async function writeCaptionFile(
  { projects, sources, transcriber }: CaptionUses,
  project: string,
  src: string,
  { language, ...call }: { language: string; signal: AbortSignal; tell: Tell },
): Promise<string | null> {
  const { dir } = projects.get(project)
  const glossary = await readProjectGlossary(dir)
  const options = { ...speechOptions({ language }), glossary, ...call }
  const transcript = await transcribeWhole(transcriber, await sources.resolveSrc(project, src), options)
  if (!transcript) return null
  const path = await keep(dir, parse(srcFileName(src)).name, transcript)
  projects.emit("assets", project)
  return path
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
