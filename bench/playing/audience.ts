// A screen and a loudspeaker of one's own, and a recording of what they show and play, both on the same clock. It needs
// the Debian packages xvfb and pulseaudio; nothing of it reaches the machine's real ones.
import { type ChildProcess, spawn } from "node:child_process"
import { once } from "node:events"
import { mkdir, mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { ffmpegPath } from "../../src/main/media/ffmpeg"

/** A value and when it was there, in seconds. */
export interface Moment {
  at: number
  value: number
}

export interface Watched {
  /** The brightness of the watched place, from 0 to 255. */
  picture: Moment[]
  /** How loud it was, in decibels. */
  sound: Moment[]
}

export interface Audience {
  /** Watches a few pixels of the screen and hears all that plays, until the work is done. */
  watch(x: number, y: number, work: () => Promise<unknown>): Promise<Watched>
  leave(): Promise<void>
}

/** So fine is what is known of a sound's time. */
const BLOCK = 48
const RATE = 48_000
const SIDE = 8

/** From now on browsers open their windows there, and the microphone hears what the loudspeaker plays. */
export async function openAudience(): Promise<Audience> {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-audience-"))
  await mkdir(join(folder, "run"))
  const socket = `${folder}/sound`
  const display = `:${200 + (process.pid % 5000)}`
  const screen = spawn("Xvfb", [display, "-screen", "0", "1600x1000x24"], { stdio: "ignore" })
  const env = { ...process.env, HOME: folder, XDG_RUNTIME_DIR: folder, PULSE_RUNTIME_PATH: join(folder, "run") }
  const modules = [
    `module-native-protocol-unix socket=${socket} auth-anonymous=1`,
    `module-null-sink sink_name=loudspeaker rate=${RATE}`,
    // Browsers take no loudspeaker for a microphone.
    "module-remap-source source_name=microphone master=loudspeaker.monitor",
  ]
  const options = ["-n", "--daemonize=no", "--exit-idle-time=-1", "--use-pid-file=no"]
  const server = spawn("pulseaudio", [...options, ...modules.flatMap((each) => ["-L", each])], { env, stdio: "ignore" })
  Object.assign(process.env, { DISPLAY: display, PULSE_SERVER: `unix:${socket}`, PULSE_SOURCE: "microphone" })
  await sleep(1500)
  // A loudspeaker that nothing plays on sleeps, and for a second after it wakes a recorder's clock is off.
  const silence = ["-re", "-f", "lavfi", "-i", `anullsrc=r=${RATE}:cl=stereo`, "-f", "pulse", "-buffer_duration", "20"]
  const awake = spawn(ffmpegPath(), ["-v", "fatal", ...silence, "-device", "loudspeaker", "awake"], { stdio: "ignore" })
  // Also when the benchmark fails.
  process.on("exit", () => [awake, screen, server].map((each) => each.kill()))

  return {
    async watch(x, y, work) {
      const [pictures, sounds] = [join(folder, "pictures.txt"), join(folder, "sounds.txt")]
      const place = `${display}+${Math.round(x)},${Math.round(y)}`
      const recorders = [
        record(
          ["-f", "x11grab", "-draw_mouse", "0", "-framerate", "240", "-video_size", `${SIDE}x${SIDE}`, "-i", place],
          ["-vf", `format=gray,signalstats,metadata=print:key=lavfi.signalstats.YAVG:file=${pictures}`],
        ),
        record(
          ["-f", "pulse", "-fragment_size", "1920", "-i", "loudspeaker.monitor"],
          [
            "-af",
            `asetnsamples=${BLOCK}:p=0,astats=metadata=1:reset=1,ametadata=print:key=lavfi.astats.Overall.Peak_level:file=${sounds}`,
          ],
        ),
      ]
      await sleep(1000)
      await work()
      await sleep(300)
      await Promise.all(recorders.map((stop) => stop()))
      return { picture: await momentsIn(pictures, 1e6), sound: await momentsIn(sounds, RATE) }
    },
    async leave() {
      await Promise.all([awake, screen, server].map(end))
      await rm(folder, { recursive: true, force: true })
    },
  }
}

/** Measures what comes in until it is stopped. Times are those of the machine's clock. */
function record(input: string[], filter: string[]): () => Promise<unknown> {
  const args = ["-v", "fatal", "-y", "-copyts", ...input, "-fps_mode", "passthrough", ...filter, "-f", "null", "-"]
  const recorder = spawn(ffmpegPath(), args, { stdio: ["pipe", "inherit", "inherit"] })
  return () => {
    recorder.stdin.end("q")
    return once(recorder, "close")
  }
}

/** Reads what ffmpeg has written of each frame: first its time, in so many parts of a second, then the value. */
async function momentsIn(path: string, rate: number): Promise<Moment[]> {
  const text = await readFile(path, "utf8")
  return Array.from(text.matchAll(/ pts:(\d+).*\n.*=(.*)/g), ([, at, value]) => ({
    at: Number(at) / rate,
    value: value === "-inf" ? Number.NEGATIVE_INFINITY : Number(value),
  }))
}

async function end(child: ChildProcess): Promise<void> {
  child.kill()
  await once(child, "exit")
}

/** When it got brighter or louder than that, after a while of less. */
export function beginnings(moments: readonly Moment[], least: number): number[] {
  let before = Number.NEGATIVE_INFINITY
  return moments.flatMap(({ at, value }) => {
    if (value <= least) return []
    const isNew = at - before > 0.05
    before = at
    return isNew ? [at] : []
  })
}

export function nearest(times: readonly number[], to: number): number {
  return times.toSorted((a, b) => Math.abs(a - to) - Math.abs(b - to))[0]!
}
