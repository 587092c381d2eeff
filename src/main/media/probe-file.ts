/*
 * Turns a path into one ProbeResult, which names the file's type, size, tracks and damage.
 * Transcripts, Lottie files and measurable drawings are answered without ffprobe, HEIC pictures
 * are recognised by their first bytes, and the rest goes through ask. The streams that come back
 * are mapped to tracks, and from these follow the type, the frame size and the track to be heard.
 * Damage is part of the result, while a path that can't be opened or a prober that the system
 * ended makes the call reject.
 */
import { open, readFile } from "node:fs/promises"
import { basename } from "node:path"
import { Failure } from "../../shared/failure"
import { kindOf } from "../../shared/media/assets"
import { MAX_LOTTIE_BYTES, readLottie } from "../../shared/media/lottie"
import {
  isHighDefinition,
  type MediaType,
  type OtherColours,
  type ProbeResult,
  type ProbeTrack,
} from "../../shared/media/probe"
import { ifUnusable } from "../files/if-missing"
import { drawingFacts } from "./drawing"
import { ffprobe, PROBE_TIMEOUT_MS } from "./ffmpeg"
import { fileEnd, type Packet, READ_END } from "./file-end"
import { chooseTrack } from "./heard-track"
import { mimeOf } from "./media-types"
import { isOnItsSide, orientationOf } from "./upright"

/** Reads what a media file is. */
export async function probeFile(path: string, size: number): Promise<ProbeResult> {
  const file = { name: basename(path), path, mimeType: mimeOf(path), size }
  const kind = kindOf(path)
  if (kind === "transcript") {
    const lottie = /\.json$/i.test(path) && size <= MAX_LOTTIE_BYTES ? await lottieFacts(path) : undefined
    // The Lottie facts are spread last so that their type and format replace those of a
    // transcript. Undefined spreads to nothing, and the file stays a transcript.
    return { ...file, type: "transcript", format: null, tracks: [], ...lottie }
  }

  // A drawing without facts isn't given up: it goes on to ffprobe like other pictures.
  const drawing = /\.svg$/i.test(path) ? await drawingFacts(path, size) : undefined
  if (drawing) return { ...file, type: "image", ...drawing }

  const isImage = kind === "image"
  // The bytes are asked, not the name, so HEIC under the name photo.jpg is caught before ffprobe
  // runs. Pictures do without READ_END, since fileEnd isn't called for them.
  const probed = (await isHeic(path)) ? HEIC : await ask(path, isImage ? [] : READ_END)
  if (typeof probed === "string") {
    // A picture that ffprobe can't read stays an image without damage, unless it is HEIC. For
    // other files emptiness is told first, before the prober's words are looked at.
    const damage =
      isImage && probed !== HEIC
        ? undefined
        : { reason: size === 0 ? "It is empty. Copy it again." : unreadable(probed), until: 0 }
    return { ...file, type: isImage ? "image" : "other", format: null, tracks: [], damage }
  }

  const { format = {}, streams = [], packets = [], remarks } = probed
  // A song's cover is a video stream, too, and would make the song a film. The tracks are mapped
  // from this list one to one, so a place in one is the same place in the other.
  const own = streams.filter(({ disposition }) => !disposition?.attached_pic)
  const tracks = own.map(toTrack)
  const video = tracks.find(({ type }) => type === "video")
  const type = isImage ? "image" : typeOf(tracks, format.format_name)
  const [stated, start] = [number(format.duration), number(format.start_time)]
  const container = format.format_name ?? ""
  // This is often the same object as the video track, not a copy, so the turn on the next line
  // also reaches the width and height in the result.
  const frame = video?.width ? video : isImage ? await webpSize(path) : undefined
  if (isImage && video) turnUpright(video, await orientationOf(path))
  const sounds = own.filter(({ codec_type }) => codec_type === "audio")
  if (sounds.length > 1) {
    // The answer is a place among the sounds, so it is led back through the streams: with a
    // picture and two sounds, 1 means the second sound, which is track 2. A lone sound gets no
    // mark.
    const heard = await chooseTrack(path, sounds.map(isMarked), stated)
    tracks[own.indexOf(sounds[heard]!)]!.isHeard = true
  }
  return {
    ...file,
    type,
    width: frame?.width,
    height: frame?.height,
    format: format.format_name ?? null,
    ...(type !== "image" && (await fileEnd({ path, size, container, stated, start, packets, remarks }))),
    bitrate: number(format.bit_rate),
    tags: withTimecode(format.tags, streams),
    tracks,
  }
}

/** What stands at the path can't be read as a file can. */
export function noFile(path: string, isFolder: boolean): ProbeResult {
  // The result is made up without opening the path, because opening a pipe would wait for somebody
  // to write to it.
  const damage = { reason: isFolder ? "It is a folder. Name a file in it." : "It is no file. Replace it.", until: 0 }
  return { name: basename(path), path, size: 0, type: "other", format: null, tracks: [], damage }
}

/** What ffprobe tells of a file, or why it tells nothing. */
async function ask(path: string, more: readonly string[]): Promise<(Probed & { remarks: string }) | string> {
  // At this level warnings reach stderr even when the run succeeds, and they are handed on as
  // remarks.
  const args = ["-v", "warning", "-print_format", "json=c=1", "-show_format", "-show_streams", ...more]
  const { stdout, stderr, code } = await ffprobe(path, args, { timeoutMs: PROBE_TIMEOUT_MS })
  // An exit code other than zero is an answer about the file, so its stderr is returned as a
  // string. The second try asks for nothing more than the basics, so there is never a third.
  if (code === 0) return { ...(JSON.parse(stdout.toString()) as Probed), remarks: stderr }
  // The system ended it, for want of memory for instance: that tells nothing of the file.
  if (code === null) throw new Failure("failed", `${basename(path)} could not be read just now. Try again.`)
  // A bare stream of pictures has no end to go to.
  return more.length > 0 && stderr.includes("Could not seek") ? ask(path, []) : stderr
}

/** What phones write instead of JPEG. Of most ffmpeg reads nothing, of some a part. */
const HEIC = "HEIC"
/**
 * The last two brands are general ones that AVIF files may bear as well, hence the second check in
 * isHeic.
 */
const HEIC_BRANDS = /^ftyp(hei[cxms]|hev[cxms]|mif1|msf1)/

async function isHeic(path: string): Promise<boolean> {
  const file = await open(path)
  try {
    // A file shorter than this leaves zeros in the buffer, which match no brand. The text starts
    // at byte 4, behind the length of the first box.
    const { buffer } = await file.read(Buffer.alloc(64), 0, 64, 0)
    const head = buffer.toString("latin1", 4)
    // What browsers read can begin the same way.
    return HEIC_BRANDS.test(head) && !head.includes("avif")
  } finally {
    await file.close()
  }
}

function unreadable(why: string): string {
  if (why === HEIC) return "It is an HEIC picture, and those can't be read. Save it as JPEG and use that one."
  // Without this index an MP4 or QuickTime file can't be decoded even if all its sound and
  // pictures are there, so it gets its own advice.
  return why.includes("moov atom not found")
    ? "Its index is missing: the recording never ended, or only a part was copied. Copy it again, or repair it."
    : "It can't be read as a film or sound: it is damaged, or something else. Replace it."
}

function typeOf(tracks: ProbeTrack[], format = ""): MediaType {
  const has = (type: ProbeTrack["type"]) => tracks.some((track) => track.type === type)
  // Pictures win over sound. One in a still format counts as an image only without sound beside
  // it, and this holds for files whose name didn't say image.
  if (has("video")) return isStillFormat(format) && !has("audio") ? "image" : "video"
  return has("audio") ? "audio" : "other"
}

/** Whether a container, as the prober names it, holds one picture without a time. */
export const isStillFormat = (format: string) => /image2|_pipe/.test(format)

async function lottieFacts(path: string): Promise<Partial<ProbeResult> | undefined> {
  try {
    const { width, height, fps, duration } = readLottie(await readFile(path, "utf8"))
    return { type: "lottie", format: "lottie", width, height, fps, duration }
  } catch (error) {
    // Text that is no Lottie ends as undefined here, and probeFile then keeps the file as a
    // transcript.
    return ifUnusable(undefined)(error)
  }
}

/** The size that an extended WebP states. The prober reads none of those that move. */
async function webpSize(path: string): Promise<{ width: number; height: number } | undefined> {
  const file = await open(path)
  try {
    const { buffer: head } = await file.read(Buffer.alloc(30), 0, 30, 0)
    // Bytes 0 to 7 hold the RIFF mark and a length. A WebP without the extended header has its
    // size elsewhere and gets undefined.
    if (head.toString("latin1", 8, 16) !== "WEBPVP8X") return undefined
    // Each side is stored less one in three bytes, lowest first: 63 and 35 mean 64 by 36.
    return { width: head.readUIntLE(24, 3) + 1, height: head.readUIntLE(27, 3) + 1 }
  } finally {
    await file.close()
  }
}

/**
 * Changes the track in place; its coded size stays as it was stored.
 */
function turnUpright(still: ProbeTrack, orientation: number): void {
  still.orientation = orientation
  if (isOnItsSide(orientation)) [still.width, still.height] = [still.height, still.width]
}

/** The file says that this is the track to play. */
const isMarked = ({ disposition }: Stream) => disposition?.default === 1

interface Probed {
  packets?: Packet[]
  format?: {
    format_name?: string
    start_time?: string
    duration?: string
    bit_rate?: string
    tags?: Record<string, string>
  }
  streams?: Stream[]
}

/**
 * Sizes and channels come as numbers, but times, rates and counts as text, which is why they pass
 * through number or rate.
 */
interface Stream {
  index: number
  codec_type?: string
  codec_name?: string
  width?: number
  height?: number
  coded_width?: number
  coded_height?: number
  sample_aspect_ratio?: string
  pix_fmt?: string
  color_space?: string
  color_range?: string
  color_transfer?: string
  color_primaries?: string
  avg_frame_rate?: string
  r_frame_rate?: string
  start_time?: string
  duration?: string
  bit_rate?: string
  nb_frames?: string
  sample_rate?: string
  channels?: number
  disposition?: { attached_pic?: number; default?: number }
  tags?: Record<string, string>
  side_data_list?: { rotation?: number }[]
}

function toTrack(stream: Stream): ProbeTrack {
  // What is none of the three, such as a timecode stream, becomes data.
  const type = (["video", "audio", "subtitle"] as const).find((type) => type === stream.codec_type) ?? "data"
  // The id is ffprobe's own index, so it can differ from the place in the list once a cover was
  // left out.
  return {
    id: stream.index,
    type,
    codec: stream.codec_name ?? null,
    language: stream.tags?.language ?? null,
    firstTimestamp: number(stream.start_time) ?? 0,
    duration: number(stream.duration) ?? null,
    bitrate: number(stream.bit_rate),
    packetCount: number(stream.nb_frames) || undefined,
    ...(type === "video" && videoFacts(stream)),
    ...(type === "audio" && { sampleRate: number(stream.sample_rate), channels: stream.channels }),
  }
}

function videoFacts(stream: Stream): Partial<ProbeTrack> {
  const rotation =
    number(stream.tags?.rotate) ?? stream.side_data_list?.find(({ rotation }) => rotation !== undefined)?.rotation
  // A width of 720 with pixels of 16:15 becomes 768. An unstated ratio, or "0:1", leaves the width
  // alone.
  const { height } = stream
  // Players stretch pixels that aren't square.
  const width = stream.width && Math.round(stream.width * (rate(stream.sample_aspect_ratio?.replace(":", "/")) ?? 1))
  // Holds for 90, -90 and 270. The sides are swapped after the stretching, as pixels are stretched
  // along the stored width.
  const isSideways = Math.abs(rotation ?? 0) % 180 === 90
  const nominalFps = rate(stream.r_frame_rate)
  return {
    width: isSideways ? height : width,
    height: isSideways ? width : height,
    codedWidth: stream.coded_width || undefined,
    codedHeight: stream.coded_height || undefined,
    fps: rate(stream.avg_frame_rate) ?? nominalFps,
    nominalFps,
    rotation: rotation || undefined,
    colorSpace: colorSpaceOf(stream),
    otherColours: HDR[stream.color_transfer ?? ""] ?? WIDE[stream.color_primaries ?? ""],
    isFullRange: stream.color_range === "pc" || undefined,
    alphaLayer: stream.tags?.alpha_mode === "1" || undefined,
  }
}

/**
 * The transfer is looked up before the primaries, so BT.2020 footage with PQ is told as "pq", not
 * as "bt2020".
 */
const HDR: Record<string, OtherColours> = { "arib-std-b67": "hlg", smpte2084: "pq" }
const WIDE: Record<string, OtherColours> = { bt2020: "bt2020", smpte432: "p3" }

/** Of these players know the matrix from the codec; photos have that of BT.601 in any size. */
const HAVE_OWN_MATRIX: ReadonlySet<string> = new Set(["vp9", "av1", "mjpeg", "webp", "tiff", "jpeg2000"])

/** Players take all other high-definition footage that names no matrix for BT.709. */
function colorSpaceOf({
  color_space,
  pix_fmt = "",
  codec_name = "",
  width = 0,
  height = 0,
}: Stream): string | undefined {
  if (color_space && color_space !== "unknown") return color_space
  return /^yuv/.test(pix_fmt) && !HAVE_OWN_MATRIX.has(codec_name) && isHighDefinition(width, height)
    ? "bt709"
    : undefined
}

/** A camera's start timecode often sits on one of its streams. */
function withTimecode(tags: Record<string, string> | undefined, streams: Stream[]): Record<string, string> | undefined {
  // The file's own timecode goes before that of a stream. It is added to a copy, so the prober's
  // tags stay unchanged.
  const timecode = tags?.timecode ?? streams.find((stream) => stream.tags?.timecode)?.tags?.timecode
  return timecode === undefined ? tags : { ...tags, timecode }
}

/** Reads "30000/1001"; "0/0" is no rate. */
function rate(fraction = ""): number | undefined {
  // "30000/1001" gives about 29.97 and a bare "25" gives 25, as a missing or zero divisor is left
  // out. Zero and text that is no number become undefined.
  const [a = 0, b = 0] = fraction.split("/").map(Number)
  return (b ? a / b : a) || undefined
}

/**
 * Absent text and "N/A" become undefined, but "0" stays 0, so callers for whom zero means unknown
 * add their own check.
 */
function number(text: string | undefined): number | undefined {
  const value = Number.parseFloat(text ?? "")
  return Number.isFinite(value) ? value : undefined
}
