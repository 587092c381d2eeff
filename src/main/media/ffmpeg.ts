import { type ChildProcess, type StdioOptions, spawn } from "node:child_process"
import { basename } from "node:path"
import type { Readable, Writable } from "node:stream"
import { appEnv } from "../../shared/env"
import { canceled, Failure } from "../../shared/failure"
import { held } from "../calls/held-files"

// All media work of the main process is done by ffmpeg and ffprobe, and every one of them starts here.

export const PROBE_TIMEOUT_MS = 60_000
const FFMPEG_TIMEOUT_MS = 30 * 60_000

const QUIET = ["-hide_banner", "-loglevel", "error"]

interface RunOptions {
  signal?: AbortSignal
  input?: Uint8Array
  timeoutMs?: number
}

export interface RunResult {
  stdout: Buffer
  /** The end of what the program said about itself. */
  stderr: string
  /** Null when a signal ended the program. */
  code: number | null
}

export const ffmpegPath = () => appEnv("FFMPEG") ?? "ffmpeg"
export const ffprobePath = () => appEnv("FFPROBE") ?? "ffprobe"

/**
 * ffmpeg counts a recorded broadcast from where its sound or its picture begins when it reads only one of them, and that
 * would run ahead of the other. With any offset of its own it lets a file be: a microsecond is none that is seen or heard.
 */
export const FROM_FILE_START = ["-itsoffset", "0.000001"]

/** Runs ffmpeg to its end and gives what it wrote to its output. */
export async function ffmpeg(args: readonly string[], options: RunOptions = {}): Promise<Buffer> {
  const all = [...QUIET, "-nostdin", ...args]
  const { stdout, stderr, code } = await run(ffmpegPath(), all, { timeoutMs: FFMPEG_TIMEOUT_MS, ...options })
  if (code !== 0) throw ffmpegFailure(stderr, code, 3)
  return stdout
}

/** Asks ffprobe about a file. */
export const ffprobe = (path: string, args: readonly string[], options: RunOptions) =>
  run(ffprobePath(), [...args, ...asInput(held(path))], options)

/** Runs a program to its end, whatever its exit code. */
export function run(
  bin: string,
  args: readonly string[],
  { signal, input, timeoutMs }: RunOptions = {},
): Promise<RunResult> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(canceled())
    const child = spawn(bin, bin === ffmpegPath() ? withInputs(args) : args, { windowsHide: true })
    const kill = () => child.kill("SIGKILL")
    let isLate = false
    const late = () => {
      isLate = true
      kill()
    }
    const timer = timeoutMs === undefined ? undefined : setTimeout(late, timeoutMs)
    signal?.addEventListener("abort", kill)
    const settle = () => {
      clearTimeout(timer)
      signal?.removeEventListener("abort", kill)
    }
    child.on("error", (error) => {
      settle()
      reject(spawnFailure(bin, error))
    })
    // A system that is out of pipes gives none, and tells so by the event above.
    if (!child.stdout) return
    const output: Buffer[] = []
    child.stdout.on("data", (chunk: Buffer) => output.push(chunk))
    const errors = lastText(child.stderr, 100_000)
    child.on("close", (code) => {
      settle()
      if (signal?.aborted) reject(canceled())
      else if (isLate) {
        reject(new Failure("timeout", `${basename(bin)} did not finish within ${timeoutMs} ms and was stopped`))
      } else resolve({ stdout: Buffer.concat(output), stderr: errors(), code })
    })
    feed(child.stdin, input)
  })
}

/** Starts an ffmpeg whose output is read as it comes. Whoever starts it ends it, and hears of its "error". */
export function spawnFfmpeg(args: readonly string[], stdio: StdioOptions = "pipe"): ChildProcess {
  return spawn(ffmpegPath(), [...QUIET, ...withInputs(args)], { windowsHide: true, stdio })
}

export interface StreamEnd {
  code: number | null
  stderr: string
}

type TakeChunk = (chunk: Buffer) => void | Promise<void>

/**
 * Runs ffmpeg and hands over its output chunk by chunk; it waits while one is worked on. Fails with the signal's reason
 * once that is aborted, and with whatever `read` or its `input` throws: either way ffmpeg is gone.
 */
export function streamFfmpeg(
  args: readonly string[],
  read: TakeChunk,
  signal?: AbortSignal,
  input?: AsyncIterable<ArrayBufferView>,
): Promise<StreamEnd> {
  return streamOutputs(args, [read], signal, input)
}

/** Where ffmpeg writes the first, second … of several outputs to. */
export const outputAddress = (output: number) => `pipe:${pipeOf(output)}`

/** The first has the program's own output, and the others have pipes behind that for errors. */
const pipeOf = (output: number) => (output === 0 ? 1 : output + 2)

/** As `streamFfmpeg`, for several outputs at once. */
export async function streamOutputs(
  args: readonly string[],
  reads: readonly TakeChunk[],
  signal?: AbortSignal,
  input?: AsyncIterable<ArrayBufferView>,
): Promise<StreamEnd> {
  if (signal?.aborted) throw abortReason(signal)
  const child = spawnFfmpeg(
    ["-nostdin", ...args],
    ["pipe", "pipe", "pipe", ...reads.slice(1).map(() => "pipe" as const)],
  )
  const kill = () => child.kill("SIGKILL")
  const ended = new Promise<number | null>((resolve, reject) => {
    child.on("error", (error) => reject(spawnFailure(ffmpegPath(), error)))
    child.on("close", resolve)
  })
  ended.catch(() => {})
  signal?.addEventListener("abort", kill)
  let broken: unknown
  if (input && child.stdin) {
    pour(input, child.stdin).catch((error) => {
      broken = error
      kill()
    })
  }
  try {
    const errors = child.stderr ? lastText(child.stderr, 100_000) : () => ""
    // A program that never started leaves an output that breaks off; why is told below.
    const readOutput = async (read: TakeChunk, i: number) => {
      for await (const chunk of chunksOf(child.stdio[pipeOf(i)])) await read(chunk)
    }
    await Promise.all(reads.map(readOutput))
    const code = await ended
    if (signal?.aborted) throw abortReason(signal)
    if (broken) throw broken
    return { code, stderr: errors() }
  } finally {
    signal?.removeEventListener("abort", kill)
    kill()
  }
}

/** Why a program could not start, and what to do about it. */
export function spawnFailure(bin: string, error: NodeJS.ErrnoException): Failure {
  const name = basename(bin)
  const why: Record<string, string> = {
    ENOENT: `${bin} is missing`,
    EACCES: `${bin} is not allowed to run (antivirus or quarantine can block it)`,
    EAGAIN: "the system is out of processes or open files right now",
  }
  const code = { EPERM: "EACCES", EMFILE: "EAGAIN", ENFILE: "EAGAIN" }[error.code ?? ""] ?? error.code ?? ""
  return new Failure(
    "unavailable",
    `${name} could not start: ${why[code] ?? error.message}. Retry; if it keeps failing, install ffmpeg again, or set PELMOR_${name.includes("probe") ? "FFPROBE" : "FFMPEG"} to the path of one that runs.`,
  )
}

export function ffmpegFailure(stderr: string, code: number | null, lines: number): Failure {
  // What the system has ended tells nothing of the file.
  const kind = code === null ? "unavailable" : "failed"
  return new Failure(kind, `ffmpeg failed: ${lastLines(stderr, lines) || `exit ${code}`}`)
}

/** Why a signal was aborted, where someone said so. */
const abortReason = ({ reason }: AbortSignal) => (reason instanceof DOMException ? canceled() : reason)

/** The last lines of what a program said, as one. */
export function lastLines(text: string, count: number): string {
  return text
    .trim()
    .split(/\s*\n\s*/)
    .slice(-count)
    .join(" ")
}

/** Keeps the end of a text that may never stop coming: at least `length` characters of it. */
export function lastText(stream: Readable, length: number): () => string {
  let text = ""
  stream.setEncoding("utf8").on("data", (more: string) => {
    text += more
    if (text.length > 2 * length) text = text.slice(-length)
  })
  return () => text
}

const answers = new Map<string, Promise<unknown>>()

/** Asks this machine's ffmpeg something that never changes once only, or again when that failed. */
export function askFfmpeg<T>(question: string, ask: () => Promise<T>): Promise<T> {
  const key = `${ffmpegPath()} ${question}`
  const answer = (answers.get(key) as Promise<T> | undefined) ?? ask()
  answers.set(key, answer)
  answer.catch(() => answers.delete(key))
  return answer
}

/** Whether this machine's ffmpeg has a decoder or an encoder. */
export async function ffmpegHas(kind: "decoder" | "encoder", name: string): Promise<boolean> {
  const list = await askFfmpeg(`-${kind}s`, () => ffmpeg([`-${kind}s`]))
  return new RegExp(`^ [A-Z.]{6} ${name} `, "m").test(String(list))
}

/**
 * What holds pictures and sound itself. Others draw any text as a picture, or lead on to further files, and nobody who
 * names a file means that.
 */
const MEDIA_FORMATS = [
  ...["mov", "matroska", "webm", "avi", "mpegts", "mpeg", "mpegvideo", "mxf", "gxf", "lxf", "flv", "asf", "wtv", "rm"],
  ...["dv", "nut", "ivf", "obu", "av1", "h264", "hevc", "m4v", "vc1", "mjpeg", "yuv4mpegpipe", "gif", "apng", "image2"],
  ...["mp3", "aac", "loas", "wav", "w64", "aiff", "au", "caf", "ogg", "flac", "ac3", "eac3", "truehd", "dts", "amr"],
  ...["ape", "wv", "tta", "tak", "mpc", "mpc8", "dsf", "voc", "bmp_pipe", "dds_pipe", "dpx_pipe", "exr_pipe"],
  ...["gif_pipe", "hdr_pipe", "j2k_pipe", "jpeg_pipe", "jpegls_pipe", "jpegxl_anim", "jpegxl_pipe", "pam_pipe"],
  ...["pbm_pipe", "pgm_pipe", "png_pipe", "ppm_pipe", "psd_pipe", "qoi_pipe", "sgi_pipe", "svg_pipe", "tiff_pipe"],
  ...["webp_anim", "webp_pipe"],
]
const MEDIA_ONLY = ["-format_whitelist", MEDIA_FORMATS.join()]

/** A playlist would lead on to other addresses, those of this machine among them. */
const WEB_FORMATS = "mov,matroska,webm,mp3,wav,ogg,flac,aac,avi,mpegts"
const WEB_ONLY = ["-protocol_whitelist", "https,tls,tcp,crypto,data", "-format_whitelist", WEB_FORMATS]
let webLimits = WEB_ONLY

/** Has ffmpeg open no other address than the one that it is given. Older ones can't be told so. */
export async function holdOnTheWeb(): Promise<void> {
  const help = await askFfmpeg("https", () => ffmpeg(["-h", "protocol=https"])).catch(() => "")
  if (String(help).includes("-max_redirects")) webLimits = [...WEB_ONLY, "-max_redirects", "0"]
}

/** ffmpeg takes numbers in the names of these for a pattern: "shot%d.png" would be "shot1.png", "50%discount.png" none. */
const MAYBE_PATTERN = /%.*\.(?:png|jpe?g|webp|bmp|tiff?)$/is
const AS_NAMED = ["-f", "image2", "-pattern_type", "none"]

/** Every address and file that ffmpeg or ffprobe opens, with the limits of what they may make of it. */
function asInput(address: string, isFormatNamed = false): string[] {
  if (/^https:/i.test(address)) return [...webLimits, address]
  if (isFormatNamed || address.startsWith("pipe:")) return [address]
  return [...(MAYBE_PATTERN.test(address) ? AS_NAMED : MEDIA_ONLY), address]
}

/** Where a format is named, that is all that the input behind it can be. */
function withInputs(args: readonly string[]): string[] {
  let isNamed = false
  return args.flatMap((arg, i) => {
    if (arg === "-f") isNamed = true
    if (arg === "-i") return []
    if (args[i - 1] !== "-i") return [arg]
    const input = asInput(arg, isNamed)
    isNamed = false
    return [...input.slice(0, -1), "-i", held(arg)]
  })
}

let warm: Promise<void> | undefined

/** The first ffprobe of a run takes over a second: whoever opens a project starts it before a file waits for it. */
export function warmProbe(): Promise<void> {
  warm ??= run(ffprobePath(), ["-version"], { timeoutMs: PROBE_TIMEOUT_MS }).then(
    () => {},
    () => {},
  )
  return warm
}

/** A program that ends before it read its input tells why by its exit code, not by a broken pipe. */
function feed(stdin: Writable, input?: Uint8Array): void {
  stdin.on("error", () => {})
  stdin.end(input)
}

/** Writes all of it to a program, as fast as that reads. Fails where the input does, not where the program has ended. */
export async function pour(input: AsyncIterable<ArrayBufferView>, pipe: Writable): Promise<void> {
  pipe.on("error", () => {})
  let writing: Promise<unknown> = Promise.resolve()
  // While one piece is on its way, the next one is made.
  for await (const piece of input) {
    if (await writing) return
    writing = new Promise((written) => pipe.write(piece, written))
  }
  if (!(await writing)) pipe.end()
}

/** A program's output. One that breaks off tells why by its exit code. */
export const outputOf = ({ stdout }: ChildProcess) => chunksOf(stdout)

async function* chunksOf(output: ChildProcess["stdio"][number]): AsyncGenerator<Buffer> {
  try {
    yield* (output ?? []) as AsyncIterable<Buffer>
  } catch {}
}
