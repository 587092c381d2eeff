/*
 * Carries out the operations on what lies beside a skill's text, picked by name from one table.
 * Each gets the order, the place it is called from and the services it may use, and answers with a
 * short line and a result. Input that is missing is refused first. Where slow work follows, such
 * as a download, a compile or a study, skills.writable is asked before it, so that nobody waits
 * for something that cannot be stored.
 */
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, isAbsolute, join } from "node:path"
import { invalidInput } from "../../../shared/failure"
import { counted } from "../../../shared/numbers"
import type { ToolContext } from "../../calls/tool"
import { serializeInThread } from "../../compiler/thread-calls"
import { walkFolder } from "../../files/folders/walk-folder"
import { exists, makeFolder } from "../../files/paths"
import { madeFiles, setAside } from "../../files/project/made-files"
import { ownFolder } from "../../files/project/own-files"
import { MemoryError } from "../../memory/memory-error"
import { timeLimit } from "../../processes/time-limit"
import type { Projects } from "../../projects/projects"
import type { ProjectRecord } from "../../registry/registry"
import type { YtDlp } from "../../stock/yt-dlp/yt-dlp"
import type { Worker } from "../../windows/worker"
import type { WritableScope } from "../scopes"
import type { Skills } from "../skills"
import { copyExample } from "./copy-example"
import { motionMarkup, motionName } from "./motion-markup"
import { studyReference } from "./study-reference"

// What agents and people put beside a skill's text: references and what they show, reusable motion, whole examples.

export interface MaterialUses {
  skills: Skills
  projects: Projects
  worker: Worker
  ytDlp: YtDlp
}

/**
 * Only the name is needed by all operations. The rest is optional here because each operation
 * checks for itself what it cannot do without.
 */
interface Order {
  name: string
  source?: string
  as?: string
  element?: string
  file?: string
}

/** What a call gives to each of its operations. */
export interface OperationPlace extends Pick<ToolContext, "signal" | "progress" | "workspace" | "mayRead"> {
  project?: ProjectRecord
  scope?: WritableScope
}

interface Done {
  /** What was done, in a few words. */
  line: string
  result: object
}

type FileOperation = (order: Order, place: OperationPlace, uses: MaterialUses) => Promise<Done>

const STUDIED_WITHIN_MS = 10 * 60_000
/**
 * Takes only videos that lie directly in references/: "references/a.mp4" fits, while a file in
 * "references/a.mp4.frames/" does not, so what a study made is not studied in turn.
 */
const VIDEO = /^references\/[^/]+\.(mp4|mov|m4v|webm|mkv|avi)$/i

/**
 * A project goes before the workspace: just one of the two folders is passed on, and workspaceDir
 * may be undefined when there is neither.
 */
const writeOptions = ({ project, scope, workspace }: OperationPlace) => ({
  ...(project ? { projectDir: project.dir } : { workspaceDir: workspace?.dir }),
  scope,
})

export const FILE_OPERATIONS = {
  async add_reference({ name, source, as }, place, { skills, ytDlp }) {
    if (!source) {
      throw invalidInput(
        "add_reference needs a source. Pass an absolute path to a video, image or audio file, or a link to download.",
      )
    }
    const add = async (path: string, as?: string) => ({
      line: `added a reference to ${name}`,
      result: await skills.addReference(name, path, { ...writeOptions(place), as }),
    })
    if (!/^https?:/i.test(source)) return add(source, as)
    // Before the long way.
    await skills.writable(name, writeOptions(place))
    const folder = await mkdtemp(join(tmpdir(), "pelmor-reference-"))
    try {
      const { path, title } = await ytDlp.download({ url: source, kind: "video", folder, signal: place.signal })
      // The await matters: without it the finally block would delete the download while it is
      // still being copied. Dots and slashes leave the title because a file name is cut at them:
      // of "Vol. 2/Intro", basename would keep only "Intro".
      return await add(path, as ?? title?.replace(/[./\\]+/g, " "))
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  },

  async add_motion({ name, element, as }, place, { skills, projects, worker }) {
    const { project, signal } = place
    if (!project) throw invalidInput("add_motion needs projectId, the project whose element moves.")
    if (!element) throw invalidInput("add_motion needs element, the id of the element that moves.")
    await skills.writable(name, writeOptions(place))
    // The worker is asked about the project's element only after this, so a project that does not
    // compile ends the operation here.
    await projects.ensureCompiles(project.id)
    const { source, start, end, windows, images } = await worker.ask(
      "motion",
      { projectId: project.id, id: element },
      signal,
    )
    if (!source)
      throw invalidInput(`${element} has no place in the source. Pass the id of an element that is written there.`)
    // One source goes in, so the first answer is the one for this element.
    const [found] = await serializeInThread({ dir: project.dir, sources: [source] })
    if (!found?.jsx) {
      throw invalidInput(
        `The markup of ${element} could not be read: ${found?.error}. An element made by a loop cannot be kept, so unroll it first.`,
      )
    }
    const stem = `motion/${motionName(as ?? source)}`
    const write = (file: string, content: string | Uint8Array) =>
      skills.writeSupport(name, file, content, writeOptions(place))
    const path = await write(`${stem}.jsx`, motionMarkup(found.jsx, { source, start, end, windows }))
    const strips: string[] = []
    for (const [i, { png }] of images.entries()) {
      // A single strip has the plain name, "motion/x.png"; three of them become "motion/x-1.png"
      // to "motion/x-3.png", in the order of the images.
      strips.push(await write(`${stem}${images.length > 1 ? `-${i + 1}` : ""}.png`, png))
    }
    return { line: `added motion to ${name}`, result: { skill: name, path, strips, windows } }
  },

  async study_reference({ name, file }, place, { skills, worker }) {
    const { scope, files } = await skills.read(name, writeOptions(place))
    if (scope === "library" || scope === "builtin") {
      throw invalidInput(
        `${name} is read-only. Make your own copy with the copy operation first, then study its references.`,
      )
    }
    // Only the last part of the name counts, so "clip.mp4" and "references/clip.mp4" mean the same
    // video. Without a file, all videos in references/ are studied.
    const wanted = file && `references/${basename(file)}`
    const videos = files.map(({ path }) => path).filter((path) => VIDEO.test(path) && (!wanted || path === wanted))
    if (videos.length === 0) {
      throw invalidInput(
        wanted
          ? `${name} has no video ${wanted}. Use action read to see its files.`
          : `${name} has no video in references/. Add one with add_reference first.`,
      )
    }
    const { dir } = await skills.writable(name, writeOptions(place))
    for (const [i, video] of videos.entries()) {
      place.progress(i / videos.length, `Studying ${basename(video)}`)
      // Each video gets ten minutes of its own, and a cancelled call ends the study as well. One
      // limit made before the loop would have to do for all videos together.
      const signal = AbortSignal.any([place.signal, timeLimit(STUDIED_WITHIN_MS)])
      // The study is finished before the old frames go, so one that fails or runs out of time
      // leaves the earlier frames in place.
      const made = await studyReference(worker, join(dir, video), signal)
      // An earlier study may have found other moments.
      await removeMade(await ownFolder(dir, `${video}.frames`))
      for (const [path, content] of made) {
        await skills.writeSupport(name, `references/${path}`, content, writeOptions(place))
      }
    }
    // Built from the names of the videos, so it relies on studyReference calling the notes for
    // "clip.mp4" "clip.mp4.md".
    const notes = videos.map((video) => join(dir, `${video}.md`))
    return {
      line: `studied ${counted(videos.length, "reference")} of ${name}`,
      result: { skill: name, notes },
    }
  },

  async add_example({ name, source, as }, place, { skills }) {
    const from = source ?? place.project?.dir
    if (!from || !isAbsolute(from)) {
      throw invalidInput("add_example needs a source. Pass the absolute path of a project's folder, or projectId.")
    }
    if (!source) await place.mayRead?.([from])
    const { dir, scope } = await skills.writable(name, writeOptions(place))
    const slug = slugOf(as ?? basename(from))
    const file = `examples/${slug}`
    const target = join(await ownFolder(dir, "examples"), slug)
    // copyExample needs a target that is not there yet; looking first also spares the copying of a
    // whole project for a name that is taken.
    if (await exists(target)) {
      throw new MemoryError(`${name} already has ${file}. Pass as with another name, or remove that example first.`)
    }
    await makeFolder(join(dir, "examples"))
    const copied = await copyExample(from, target, place.signal)
    const note = "It has no preview: export the project, then add it again, so that people see the style first."
    // The note is added only when copyExample found no export to make a preview from; spreading
    // false adds nothing.
    return {
      line: `added the example ${slug} to ${name}`,
      result: { skill: name, scope, path: target, file, ...copied, ...(!copied.preview && { note }) },
    }
  },

  async copy({ name, as }, place, { skills }) {
    const result = await skills.copy(name, { ...writeOptions(place), as })
    return { line: `copied ${name} to the ${result.scope} skill ${result.skill}`, result }
  },
} satisfies Record<string, FileOperation>

/**
 * The table uses satisfies instead of a type annotation, which keeps its exact keys; with
 * Record<string, FileOperation> as its type, this would be just string.
 */
export type FileAction = keyof typeof FILE_OPERATIONS

/**
 * Deletes the folder only if madeFiles knows the files in it as the app's own. Otherwise it goes
 * to setAside, since a person may have put something there.
 */
async function removeMade(folder: string): Promise<void> {
  const { files } = await walkFolder(folder)
  const isOurs = await (await madeFiles()).has(...files.map((file) => join(folder, file)))
  if (isOurs) await rm(folder, { recursive: true, force: true })
  else setAside(folder)
}

/**
 * Accents are split off by NFKD and then dropped, so "Été à Paris" becomes "ete-a-paris". The cut
 * to 64 characters comes before the trimming, which removes a dash that the cut leaves at the end.
 * A name without any Latin letter or digit becomes "example".
 */
function slugOf(name: string): string {
  const slug = name
    .normalize("NFKD")
    .toLowerCase()
    .replace(/\p{M}/gu, "")
    .replace(/[^a-z0-9]+/g, "-")
    .slice(0, 64)
    .replace(/^-|-$/g, "")
  return slug || "example"
}
