// How long the main process is held up while it reads media, and how many frames a second it reads.
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { monitorEventLoopDelay } from "node:perf_hooks"
import { mixSound } from "../src/main/export/mix/mix"
import { clipOf } from "../src/main/export/test-worker"
import { ffmpeg } from "../src/main/media/ffmpeg"
import { FrameReader } from "../src/main/media/frames/frame-reader"
import { grabFrames } from "../src/main/media/frames/grab-frame"
import { streamPeaks } from "../src/main/media/sound/peaks"
import { ENVELOPE_RATE } from "../src/main/media/sync/envelope"
import { findOffset } from "../src/main/media/sync/find-offset"
import { clipPeaks } from "../src/main/media/timeline/clip-peaks"

/**
 * Sets the film's length as well as the count to read: 300 frames at 30 a second make 10 seconds.
 * Both rates printed further down divide by it.
 */
const FRAMES = 300

const folder = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
/**
 * Hands back the full path of what ffmpeg wrote. The output name goes last because ffmpeg applies
 * the options before a file name to that file.
 */
const make = async (name: string, ...args: string[]) => {
  await ffmpeg([...args, join(folder, name)])
  return join(folder, name)
}

async function measure(what: string, work: () => Promise<unknown>): Promise<number> {
  // The histogram counts in nanoseconds, hence the division by 1e6 below. It samples this
  // process's event loop only, so work in an ffmpeg child adds to the seconds but not to the
  // hold-up.
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  const start = performance.now()
  await work()
  const seconds = (performance.now() - start) / 1000
  delay.disable()
  console.log(`${what.padEnd(44)} ${seconds.toFixed(2)} s, longest hold-up ${Math.round(delay.max / 1e6)} ms`)
  return seconds
}

/**
 * Two calls give two unrelated envelopes, so the search is timed on recordings with no true match
 * between them.
 */
const envelope = (hours: number) => Float32Array.from({ length: hours * 3600 * ENVELOPE_RATE }, () => Math.random())
for (const hours of [0.1, 1, 4.5]) {
  const [reference, clip] = [envelope(hours), envelope(hours)]
  await measure(`line up two recordings of ${hours} h`, () => findOffset(reference, clip))
}

const sound = await make("sound.wav", "-f", "lavfi", "-i", "anoisesrc=d=3600:r=48000", "-ac", "2")
await measure("waveform of 1 h for the timeline", () => clipPeaks(folder, sound))
await measure("waveform and levels of 1 h", () => streamPeaks(sound, { peaksPerSecond: 50 }))
for (const cuts of [10, 1000]) {
  // Each part skips a fifth of its length in the source, so every cut is a real jump. With 10 cuts
  // a part lasts 300 s and the last reads from 3240 to 3540 s; with 1000 cuts the last ends at
  // 3599.4 s, still inside the hour of sound.
  const parts = Array.from({ length: cuts }, (_, i) => {
    const duration = 3000 / cuts
    return clipOf(sound, { at: i * duration, duration, sourceStart: i * 1.2 * duration })
  })
  await measure(`mix 50 min of sound with ${cuts} cuts`, async () => {
    // Takes every chunk and drops it, so the whole mix is produced without being kept or written.
    for await (const _ of mixSound(parts, 3000));
  })
}

const picture = ["-f", "lavfi", "-i", `testsrc2=s=1920x1080:r=30:d=${FRAMES / 30}`, "-pix_fmt", "yuv420p"]
const film = await make("film.mp4", ...picture, "-c:v", "libx264", "-preset", "veryfast")
/**
 * Decodes to raw RGBA and throws it away, which gives the speed to hold the frame reader against.
 */
const all = ["-f", "rawvideo", "-pix_fmt", "rgba", "-y", "/dev/null"]
const alone = await measure(`${FRAMES} frames of 1080p, ffmpeg alone`, () => ffmpeg(["-i", film, ...all]))
const reader = new FrameReader()
const read = await measure(`${FRAMES} frames of 1080p, read one by one`, async () => {
  const size = { path: film, fps: 30, width: 1920, height: 1080 }
  // Each read is awaited before the next one is asked for, so frames come strictly in order, a
  // thirtieth of a second apart.
  for (let i = 0; i < FRAMES; i++) await reader.read({ ...size, time: i / 30 })
})
console.log(`${Math.round(FRAMES / read)} frames a second, ${Math.round(FRAMES / alone)} by ffmpeg alone`)
reader.close()
/**
 * Spreads 30 pictures evenly over the film, a third of a second apart: the first at 0 s, the last
 * at 9.67 s of 10.
 */
const times = Array.from({ length: 30 }, (_, i) => (i * FRAMES) / 30 / 30)
await measure(`a filmstrip of 30 pictures of it`, () => grabFrames(film, times, { cover: { width: 336, height: 196 } }))
await rm(folder, { recursive: true })
