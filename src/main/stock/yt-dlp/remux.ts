import { Failure } from "../../../shared/failure"
import { ffmpeg } from "../../media/ffmpeg"
import { probe } from "../../media/probe"
import { requireWhole } from "../whole-file"

const CODECS = {
  video: ["h264", "hevc", "av1", "vp9", "mpeg4"],
  audio: ["aac", "mp3", "opus", "flac", "alac", "ac3", "eac3"],
}

interface Wanted {
  kind: "audio" | "video"
  /** How long it is by the site's own words, in seconds. */
  toldS: unknown
  /** The page that it comes from, which the file tells from then on. */
  source: string
}

/** Joins what was downloaded in one MP4, as it is: nothing is encoded anew. A part would look whole in there. */
export async function remux(
  files: readonly string[],
  out: string,
  { kind, toldS, source }: Wanted,
  signal?: AbortSignal,
): Promise<void> {
  const probed = await Promise.all(files.map((file) => probe(file, signal)))
  const tracks = probed.flatMap(({ tracks }, file) => tracks.map((track) => ({ ...track, file })))
  const taken = (["video", "audio"] as const)
    .filter((type) => type === "audio" || kind === "video")
    .flatMap((type) => tracks.find((track) => track.type === type) ?? [])
  for (const { type, codec } of taken) {
    if (CODECS[type as "audio" | "video"].includes(codec ?? "")) continue
    throw new Failure(
      "unsupported",
      `The source's ${type} codec (${codec}) cannot be stored in MP4 without re-encoding.`,
    )
  }
  if (!taken.some(({ type }) => type === kind)) throw new Failure("unsupported", `The source has no ${kind} track`)
  for (const file of probed) requireWhole(file, toldS)
  await ffmpeg(
    [
      "-y",
      ...files.flatMap((file) => ["-i", file]),
      ...taken.flatMap(({ file, id }) => ["-map", `${file}:${id}`]),
      ...["-c", "copy", "-metadata", `comment=${source}`, "-f", "mp4", ...(out.endsWith(".m4a") ? ["-vn"] : []), out],
    ],
    { signal },
  )
}
