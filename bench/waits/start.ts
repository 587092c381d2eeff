// How long it takes from the app's start until the film that was open last stands in its window, beside a bare page in the
// same browser. A few pixels of the screen are watched, so it needs a display of its own: `xvfb-run -a`.
import { spawn } from "node:child_process"
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { ffmpeg, ffmpegPath } from "../../src/main/media/ffmpeg"
import { installedBrowser } from "../../src/shell/browser/installed"
import { freePort, launchApp } from "../apps/running-app"
import { median } from "../figures/measure"
import type { Wait } from "./wait"

const ROUNDS = 7
/** What opening a film for the first time brings about is over by then. */
const SETTLES_MS = 20_000
/** Within the picture of the Program monitor, and of a bare window. */
const PLACE = "530,250"
const FILM = `export default () => (
  <stage><scene id="main" width={1920} height={1080} fps={30}><video src="magenta.mp4" /></scene></stage>
)`

export async function start(): Promise<Wait> {
  const home = await mkdtemp(join(tmpdir(), "pelmor-start-"))
  const dir = join(home, "film")
  await mkdir(join(dir, "assets"), { recursive: true })
  await writeFile(join(dir, "package.json"), `{ "name": "film", "main": "index.tsx" }`)
  await writeFile(join(dir, "index.tsx"), FILM)
  await ffmpeg(["-f", "lavfi", "-i", "color=magenta:s=1920x1080:r=30:d=10", "-pix_fmt", "yuv420p", join(dir, "assets/magenta.mp4")]) // biome-ignore format: short
  const launch = async () => launchApp({ home, profile: join(home, "profile"), port: await freePort() }, [])

  const screen = watchScreen()
  const first = await launch()
  const client = await first.connect()
  await client.callTool({ name: "open", arguments: { dir, show: true } })
  await sleep(SETTLES_MS)
  await client.close()
  await first.stop()

  const [app, browser]: [number[], number[]] = [[], []]
  for (let round = 0; round < ROUNDS; round++) {
    app.push(await screen.untilMagenta(launch))
    browser.push(await screen.untilMagenta(() => openBare(join(home, "browser"))))
  }
  screen.stop()
  await rm(home, { recursive: true, force: true, maxRetries: 5 })
  const [ours, bare] = [median(app), median(browser)]
  return {
    what: "from the start to the film's picture",
    reference: `${bare.toFixed(0)} ms until the browser alone shows a page`,
    measured: `${ours.toFixed(0)} ms, ${(ours / bare).toFixed(1)} times as long`,
    asked: "2 times",
  }
}

async function openBare(profile: string) {
  const page = "data:text/html,<body style=background:magenta>"
  const quiet = ["--no-first-run", "--test-type", "--disable-background-networking"]
  const asRoot = process.getuid?.() === 0 ? ["--no-sandbox"] : []
  const args = [...quiet, ...asRoot, `--user-data-dir=${profile}`, "--window-size=1440,900", `--app=${page}`]
  const browser = spawn(installedBrowser()!, args, { stdio: "ignore" })
  const ended = new Promise<void>((resolve) => browser.once("exit", () => resolve()))
  return {
    stop: () => {
      browser.kill()
      return ended
    },
  }
}

/**
 * Gives a stopwatch from the opening of a window until the colour is on the screen. It watches all the time: a display
 * starts anew whenever nobody is connected to it, and shows nothing meanwhile.
 */
function watchScreen() {
  const screen = ["-f", "x11grab", "-draw_mouse", "0", "-framerate", "100", "-video_size", "4x4"]
  const out = ["-fps_mode", "passthrough", "-flush_packets", "1", "-f", "rawvideo", "-pix_fmt", "rgb24", "-"]
  const args = ["-v", "fatal", ...screen, "-i", `${process.env.DISPLAY}+${PLACE}`, ...out]
  const watcher = spawn(ffmpegPath(), args, { stdio: ["ignore", "pipe", "ignore"] })
  let seen = (_isMagenta: boolean) => {}
  watcher.stdout.on("data", (pixels: Buffer) => {
    const [red = 0, green = 0, blue = 0] = pixels.subarray(-3)
    seen(red > 200 && green < 60 && blue > 200)
  })
  return {
    async untilMagenta(open: () => Promise<{ stop(): Promise<void> }>): Promise<number> {
      const begun = performance.now()
      const opened = await open()
      const ms = await new Promise<number>((resolve) => {
        seen = (isMagenta) => isMagenta && resolve(performance.now() - begun)
      })
      // What was opened is still at work on other things.
      await sleep(2000)
      await opened.stop()
      await sleep(1000)
      return ms
    },
    stop: () => watcher.kill(),
  }
}
