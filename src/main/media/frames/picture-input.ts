import { runUpOf } from "../../../shared/media/probe"
import { LATE_FRAME_S, seekArg } from "../../../shared/time"
import { ifMissing } from "../../files/if-missing"
import { FROM_FILE_START, ffmpegHas } from "../ffmpeg"
import { probe } from "../probe"
import { isStillFormat } from "../probe-file"
import { UPRIGHT } from "../upright"
import { toSceneColours } from "./scene-colours"

// A frame stays on screen until the next one begins. ffmpeg's own exact seek drops the frame that began before the time
// asked for, so a file is entered at the key frame before it, and what has passed by then is dropped on the way.

interface PictureInput {
  /** What stands for the file among ffmpeg's arguments. */
  args: string[]
  /** Come first: from here on the time asked for is zero, frames from before it are negative. */
  filters: string[]
  /** Come last, once the picture is as small as it gets: they bring its colours to those of a page. */
  colours: string[]
}

/** Containers without an index are entered between key frames, and nothing shows until the next one. */
const UNINDEXED = /^(mpegts|mpeg)$/
const UNINDEXED_LEAD_S = 12

/** Where time is counted in whole frames ffmpeg goes to the nearest one, which may be the next. */
const COUNTS_FRAMES = /^(avi|mxf|gxf|dv|ogg)/

/** ffmpeg looks a bit before the time asked for, and where nothing is earlier it can find the second key frame. */
const NEAR_START_S = 0.5

/** The native decoders leave out the layer that holds the transparency. */
const ALPHA_DECODERS: Record<string, string> = { vp8: "libvpx", vp9: "libvpx-vp9" }

/** A picture file would else tell which screen the film was made for, and browsers would change its colours once more. */
const AS_ON_A_PAGE = "setparams=color_primaries=unknown:color_trc=unknown"

/** Opens a file's picture at a time of its own, as players show it. */
export async function pictureAt(path: string, time: number): Promise<PictureInput> {
  // ffmpeg reads what is on the web, and tells what is wrong where nothing is.
  const { format, duration, tracks = [] } = (await probe(path).catch(ifMissing(undefined))) ?? {}
  const video = tracks.find(({ type }) => type === "video")
  const decoder = video?.alphaLayer && ALPHA_DECODERS[video.codec ?? ""]
  const start = Math.max(0, time) + runUpOf(format, tracks)
  const entry = UNINDEXED.test(format ?? "")
    ? Math.min(start, duration ?? start) - UNINDEXED_LEAD_S
    : start - (COUNTS_FRAMES.test(format ?? "") ? 1 / (video?.fps ?? 25) : 0)
  return {
    args: [
      ...(video?.orientation ? ["-noautorotate"] : []),
      ...(decoder && (await ffmpegHas("decoder", decoder)) ? ["-c:v", decoder] : []),
      ...["-noaccurate_seek", "-copyts", "-start_at_zero", ...FROM_FILE_START],
      ...(entry > NEAR_START_S && !isStillFormat(format ?? "") ? ["-ss", seekArg(entry)] : []),
      ...["-i", path],
    ],
    filters: [
      ...(UPRIGHT[video?.orientation ?? 1] ?? []),
      ...(video?.colorSpace === "bt709" ? ["setparams=colorspace=bt709"] : []),
      // Some containers count time in whole frames, and would lose one here.
      "settb=AVTB",
      `setpts=PTS-${(start + LATE_FRAME_S).toFixed(6)}/TB`,
    ],
    colours: [...(video?.otherColours ? await toSceneColours(video.otherColours) : []), AS_ON_A_PAGE],
  }
}

/** Shows the last frame for ever, as a player does at the end of a file. */
export const HOLD_LAST_FRAME = "tpad=stop=-1:stop_mode=clone"

/** Of each moment the frame that is on screen then, from zero on. Needs `-fps_mode passthrough` behind it. */
export const framesAt = (fps: number) => `fps=${fps}:start_time=0:round=up`
