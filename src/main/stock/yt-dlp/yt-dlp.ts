import { constants } from "node:fs"
import { copyFile, mkdir, mkdtemp, readdir, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { text as textOf } from "node:stream/consumers"
import pLimit from "p-limit"
import { canceled, Failure } from "../../../shared/failure"
import { ifUnreadable } from "../../files/if-missing"
import { exists, makeFolder } from "../../files/paths"
import { placeNew } from "../../files/project/made-files"
import { removeStaleTemps, tempPath } from "../../files/writing/write-file"
import { lastLines, lastText } from "../../media/ffmpeg"
import { probe } from "../../media/probe"
import { untilAborted } from "../../processes/until-aborted"
import { Leash } from "../../programs/leash"
import { killTree, spawnCli } from "../../programs/programs"
import { destinationOf } from "../library-folder"
import { classify, creatorUrl, lastError, type Trouble, troubleFailure } from "./failures"
import { type FlatEntry, LISTING_ARGS, parseFlatLines } from "./listing"
import { type Program, versionOf } from "./program"
import { remux } from "./remux"

const RECHECK_MS = 15 * 60_000
const ERROR_LENGTH = 20_000

const FORMATS = {
  audio: "ba[ext=m4a]/ba[acodec^=mp4a]/ba/b",
  video:
    "bv*[ext=mp4][vcodec^=avc1][height<=1080]+ba[ext=m4a]/bv*[ext=mp4][height<=1080]+ba[ext=m4a]/b[ext=mp4][height<=1080]/b[height<=1080]/b",
}

export interface DownloadRequest {
  url: string
  kind: "audio" | "video"
  folder?: string
  /** The folder of the project's library. */
  libraryRoot?: string
  signal?: AbortSignal
}

export interface Downloaded {
  path: string
  libraryPath: string | null
  id: string
  title: string | null
  duration: number
  kind: "audio" | "video"
  sourceUrl: string
  /** It was there already. */
  reused: boolean
}

interface Run {
  code: number | null
  stdout: string
  stderr: string
}

/** The app's only road to video sites. It never signs in, and reads no settings of the person's. */
export class YtDlp {
  #recheckedAt = 0
  /** Two that come at once find different names. */
  readonly #landing = pLimit(1)

  constructor(private readonly program: Pick<Program, "ensure">) {}

  async download({ url, kind, folder, libraryRoot, signal }: DownloadRequest): Promise<Downloaded> {
    const destination = destinationOf(folder, libraryRoot, kind === "audio" ? "music" : "footage")
    await makeFolder(destination.folder)
    const work = await mkdtemp(join(tmpdir(), "pelmor-download-"))
    try {
      const about = await this.#run(["--no-playlist", "--no-warnings", "--dump-single-json", "--", url], signal)
      const info = JSON.parse(about) as Record<string, unknown>
      const id = String(info.id ?? "")
      const sourceUrl = typeof info.webpage_url === "string" ? info.webpage_url : url
      const extension = kind === "audio" ? "m4a" : "mp4"
      const place = () => placeFor(join(destination.folder, fileStem(id)), extension, sourceUrl)
      const landed = (path: string) => ({
        path,
        libraryPath: destination.libraryPath(path),
        id,
        title: typeof info.title === "string" ? info.title : null,
        kind,
        sourceUrl,
      })
      const { path: known, there } = await place()
      if (there !== undefined) return { ...landed(known), duration: there, reused: true }

      const file = join(work, `film.${extension}`)
      const streams = await this.#streams(work, about, kind, signal)
      await remux(streams, file, { kind, toldS: info.duration, source: sourceUrl }, signal)
      const { format, duration = 0, tracks } = await probe(file, signal)
      if (!format || duration <= 0 || !tracks.some(({ type }) => type === kind)) {
        throw new Failure("unsupported", `What was downloaded has no playable ${kind}`)
      }
      signal?.throwIfAborted()
      return await this.#landing(async () => {
        const path = await moveWhole(file, (await place()).path)
        return { ...landed(path), duration, reused: false }
      })
    } finally {
      void rm(work, { recursive: true, force: true }).catch(() => {})
    }
  }

  /** Videos found by words, or a creator's newest. */
  async search({ query, creator, limit }: { query?: string; creator?: string; limit: number }, signal?: AbortSignal) {
    const target = creator === undefined ? `ytsearch${limit}:${query}` : `${creatorUrl(creator)}/videos`
    const entries = await this.flatList(target, limit, signal)
    return { results: entries.map(({ channelId: _, ...entry }) => entry) }
  }

  /** A list without a look at each video's page: one request. */
  async flatList(target: string, limit: number, signal?: AbortSignal): Promise<FlatEntry[]> {
    return parseFlatLines(await this.#run([...LISTING_ARGS(limit), "--", target], signal)).slice(0, limit)
  }

  /** The streams as the site has them. The downloader finds no ffmpeg, with which it would change them. */
  async #streams(work: string, about: string, kind: "audio" | "video", signal?: AbortSignal): Promise<string[]> {
    const [info, files, noFfmpeg] = [join(work, "info.json"), join(work, "files"), join(work, "no-ffmpeg")]
    await writeFile(info, about)
    await mkdir(noFfmpeg)
    await this.#run(
      [
        ...["--load-info-json", info, "--no-playlist", "--no-warnings", "--no-progress", "--fixup", "never"],
        // Without this it leaves out what it doesn't get, and says that all is well.
        "--abort-on-unavailable-fragments",
        ...["--ffmpeg-location", noFfmpeg, "-f", FORMATS[kind], "-P", files, "-o", "%(id)s.f%(format_id)s.%(ext)s"],
      ],
      signal,
    )
    const names = (await readdir(files).catch(ifUnreadable([]))).filter((name) => !/\.(part|ytdl)$/.test(name))
    if (names.length === 0) throw new Failure("unsupported", "yt-dlp finished but wrote no file")
    return names.map((name) => join(files, name))
  }

  /** Runs it, again where the network failed or a newer release may help, and gives what it printed. */
  async #run(args: readonly string[], signal?: AbortSignal): Promise<string> {
    // The program is installed for the next one who needs it, too.
    let program = await untilAborted(this.program.ensure(), signal)
    let run = await execute(program, args, signal)
    const trouble = (): Trouble | undefined => (run.code === 0 ? undefined : classify(run.stderr))
    if (trouble() === "network") run = await execute(program, args, signal)
    if (trouble() === "extraction" && Date.now() - this.#recheckedAt > RECHECK_MS) {
      this.#recheckedAt = Date.now()
      const newest = await untilAborted(this.program.ensure(true), signal)
      if (newest !== program) {
        program = newest
        run = await execute(program, args, signal)
      }
    }
    const left = trouble()
    if (!left) return run.stdout
    const reason = lastError(run.stderr) || lastLines(run.stderr, 1) || `exit ${run.code}`
    throw troubleFailure(left, reason, versionOf(program))
  }
}

/**
 * Where a download goes, and how long it is where it is there already. Sites name their films alike, "master" for example:
 * a file that doesn't tell this page is another one.
 */
async function placeFor(stem: string, extension: string, source: string): Promise<{ path: string; there?: number }> {
  for (let number = 1; ; number++) {
    const path = `${stem}${number > 1 ? `-${number}` : ""}.${extension}`
    if (!(await exists(path))) return { path }
    const { format, duration, damage, tags } = await probe(path)
    if (tags?.comment === source) return format && duration && !damage ? { path, there: duration } : { path }
  }
}

/** Current pages need a script runtime, which most machines lack and this app has. */
const RUNTIME = ["--ignore-config", "--no-js-runtimes", "--js-runtimes", `node:${process.execPath}`]

async function execute(program: string, args: readonly string[], signal?: AbortSignal): Promise<Run> {
  if (signal?.aborted) throw canceled()
  const { NODE_OPTIONS: _, ...env } = process.env
  // It ends with the app, also with one that falls.
  const leash = new Leash()
  const child = spawnCli(program, [...RUNTIME, ...args], {
    env: { ...env, ...leash.env },
    stdio: ["ignore", "pipe", "pipe"],
  })
  // It unpacks itself and runs as its own child, so the whole tree has to go.
  const stop = () => void killTree(child, 0)
  signal?.addEventListener("abort", stop)
  try {
    const ended = new Promise<number | null>((resolve, reject) => child.on("error", reject).on("close", resolve))
    const errors = lastText(child.stderr!, ERROR_LENGTH)
    const [code, stdout] = await Promise.all([ended, textOf(child.stdout!)])
    if (signal?.aborted) throw canceled()
    return { code, stdout, stderr: errors() }
  } finally {
    signal?.removeEventListener("abort", stop)
    void leash.release()
  }
}

export function fileStem(id: string): string {
  return (
    id
      .replace(/[^\w.-]/g, "_")
      .replace(/^\.+/, "_")
      .slice(0, 120) || "download"
  )
}

/** The temporary folder is often on another disk. No half file ever has the final name, and none goes through a link. */
async function moveWhole(from: string, to: string): Promise<string> {
  try {
    return placeNew(from, to)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EXDEV") throw error
    await removeStaleTemps(dirname(to))
    const partial = tempPath(to)
    try {
      await copyFile(from, partial, constants.COPYFILE_EXCL)
      return placeNew(partial, to)
    } finally {
      await rm(partial, { force: true })
    }
  }
}
