// A dissolve between two graded clips, below captions and beside a masked shape: how many of its frames come to the screen.
import { setTimeout as sleep } from "node:timers/promises"
import { startTestEditor } from "../../src/renderer/editor/window/test-editor"
import { median } from "../figures/measure"
import type { Wait } from "./wait"

/**
 * Gives the arguments for one synthetic ffmpeg input, so several can be spread into one command,
 * as with the picture and the tone of a clip.
 */
const from = (source: string) => ["-f", "lavfi", "-i", source]
const ROUNDS = 5
const FPS = 30
/** The dissolve, and a bit before and behind it. */
const SHOWN_S = 1.4

/**
 * The cut lies at 3 s and the transition lasts 1 s, so the counted stretch from 2.3 to 3.7 s
 * reaches 0.7 s to either side of the cut. The captions run from 1 to 5 s and the masked group
 * until 6 s, so both are there for all of it.
 */
const FILM = `export default () => (
  <stage><scene id="main" width={1280} height={720} fps={${FPS}} active>
    <sequence>
      <video src="one.mp4" end={3} width={1280} height={720} transition={{ type: "dissolve", duration: 1 }}>
        <colorGrade exposure={0.2} temperature={15} />
      </video>
      <video src="two.mp4" start={3} end={6} sourceIn={1} width={1280} height={720}>
        <colorGrade contrast={20} saturation={-20} />
      </video>
    </sequence>
    <group x={40} y={40} width={400} height={300}>
      <video src="two.mp4" end={6} width={400} height={300} />
      <rect mask width={400} height={300} radius={60} />
    </group>
    <captions src="words.srt" preset="classic" x={240} y={560} width={800} height={120} />
  </scene></stage>
)`

export async function dissolve(): Promise<Wait> {
  const editor = await startTestEditor({ isVisible: true })
  // Eight seconds are more than the film uses: the second clip starts 1 s into its file and plays
  // 3 s, and the masked one plays 6 s.
  const clip = (source: string) => [...from(source), ...from("sine=d=8"), "-pix_fmt", "yuv420p"]
  const { page } = await editor.openFilm(FILM, {
    "one.mp4": clip("testsrc2=s=1280x720:r=30:d=8"),
    "two.mp4": clip("testsrc2=s=1280x720:r=30:d=8,hue=h=120"),
    "words.srt": ["-f", "srt", "-i", "data:text/plain,1%0A00:00:01,000 --> 00:00:05,000%0AOne two three four five six"],
  })
  await page.setViewport({ width: 1440, height: 900 })
  await sleep(4000)
  const rounds: { lost: number; longestMs: number }[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // The function runs in the page and can't see the constants of this module, so the frame rate
    // and the length are handed over as arguments.
    rounds.push(
      await page.evaluate(
        async (fps, shownS) => {
          const project = __pelmorEditor.project()!
          // Playback starts 1.3 s ahead of the counted stretch, so that what starting costs isn't
          // counted as lost frames.
          project.playback.setTime(1)
          await new Promise((later) => setTimeout(later, 1000))
          project.playback.play()
          const frames = new Set<number>()
          let longestMs = 0
          // While `last` is 0 no frame has been counted yet, and the first counted one then adds
          // no gap.
          for (let last = 0; project.playhead.time() < 2.3 + shownS; ) {
            const now = await new Promise(requestAnimationFrame)
            if (project.playhead.time() >= 2.3) {
              // The set holds numbers of film frames, not callbacks: at 2.35 s and 2.36 s the
              // number is 70 both times, which counts once.
              frames.add(Math.floor(project.playhead.time() * fps))
              longestMs = Math.max(longestMs, last && now - last)
              last = now
            }
          }
          project.playback.pause()
          // Expected are 1.4 × 30 = 42 frames. The time is checked before the wait for a frame, so
          // a callback just past 3.7 s can still add a 43rd, and the maximum keeps the loss from
          // going below zero.
          return { lost: Math.max(0, shownS * fps - frames.size), longestMs }
        },
        FPS,
        SHOWN_S,
      ),
    )
  }
  await editor.close()
  // Each figure has its own median, so the two may come from different rounds.
  const [lost, longestMs] = [median(rounds.map(({ lost }) => lost)), median(rounds.map(({ longestMs }) => longestMs))]
  return {
    what: "a dissolve between two graded clips with captions and a mask",
    reference: `${FPS} frames a second`,
    measured: `${lost} frames lost of ${SHOWN_S * FPS}, at most ${longestMs.toFixed(0)} ms without one`,
    asked: "none lost",
  }
}
