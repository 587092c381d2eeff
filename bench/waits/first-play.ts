// How far the picture is from the sound when a film plays for the first time after a start, by a recording of the screen and
// the loudspeaker: it needs the Debian packages xvfb and pulseaudio.
import { startTestEditor } from "../../src/renderer/editor/window/test-editor"
import { beginnings, nearest, openAudience } from "../playing/audience"
import type { Wait } from "./wait"

const STARTS = 5
const SECONDS = 3

/** White in the middle of each second, and a tone with it. */
const FLASHES = [
  ...["-f", "lavfi"],
  ...["-i", "color=black:s=1280x720:r=30:d=8,drawbox=color=white:t=fill:enable='between(mod(t,1),0.49,0.69)'"],
  ...["-f", "lavfi", "-i", "aevalsrc='0.5*sin(2*PI*1000*t)*between(mod(t,1),0.5,0.7)':s=48000:d=8"],
  ...["-pix_fmt", "yuv420p"],
]
const FILM = `export default () => (
  <stage><scene id="main" width={1280} height={720} fps={30} fill="#000" active>
    <video src="flashes.mp4" width={1280} height={720} />
  </scene></stage>
)`

export async function firstPlay(): Promise<Wait> {
  const audience = await openAudience()
  const plays: [number[], number[]] = [[], []]
  for (let start = 0; start < STARTS; start++) {
    const editor = await startTestEditor({ isVisible: true })
    const { page } = await editor.openFilm(FILM, { "flashes.mp4": FLASHES })
    await page.setViewport(null)
    await page.bringToFront()
    const [x, y] = await page.evaluate(() => {
      const pictures = Array.from(document.querySelectorAll("canvas"), (each) => each.getBoundingClientRect())
      const [{ left, top, width, height }] = pictures.sort((a, b) => b.width * b.height - a.width * a.height) as [
        DOMRect,
      ]
      return [screenX + left + width / 2, screenY + outerHeight - innerHeight + top + height / 2] as const
    })
    for (const lates of plays) {
      const { picture, sound } = await audience.watch(x, y, () => page.evaluate(play, SECONDS))
      const [flash] = beginnings(picture, 128)
      lates.push(1000 * (flash! - nearest(beginnings(sound, -40), flash!)))
    }
    await editor.close()
  }
  await audience.leave()
  const [first, second] = plays.map((lates) => lates.map((late) => `${late.toFixed(0)} ms`).join(", ")) as [
    string,
    string,
  ]
  return {
    what: `first flash of the first play, against its sound, in ${STARTS} starts`,
    reference: `${second} in the second play`,
    measured: first,
    asked: "15 ms, each time",
  }
}

async function play(seconds: number): Promise<void> {
  const project = __pelmorEditor.project()!
  project.playback.setTime(0)
  project.playback.play()
  await new Promise((later) => setTimeout(later, 1000 * seconds))
  project.playback.pause()
}
