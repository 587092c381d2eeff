// Phones film with more light than a page has, and some cameras in purer colours. They are brought to the scene's: white
// becomes white, and what is brighter gently nears it. The way there is worked out once, as a table that ffmpeg looks every
// pixel up in.

import { rmSync } from "node:fs"
import { mkdtemp, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setImmediate } from "node:timers/promises"
import type { OtherColours } from "../../../shared/media/probe"
import { clamp } from "../../../shared/numbers"
import { exists } from "../../files/paths"

/** How bright paper white is in such footage, in candelas per square metre. */
const WHITE = 203

/** The screen that hybrid log-gamma is made for. */
const HLG_PEAK = 1000

/** From here on highlights are held back; 1 is white. */
const SHOULDER = 0.95

/** Screens show a page's colours with this power. */
const SCREEN_GAMMA = 2.4

/** Samples along each side of the table. */
const SIDE = 41

type Rgb = [red: number, green: number, blue: number]

/** The filters that bring such a picture to the scene's colours. They cost less behind those that make it smaller. */
export async function toSceneColours(transfer: OtherColours): Promise<string[]> {
  const path = (await tableOf(transfer)).replaceAll("\\", "/").replaceAll(":", "\\:").replaceAll("'", "'\\\\\\''")
  // In eight bits the shadows would show steps.
  return ["format=gbrp12le", `lut3d=file='${path}':interp=tetrahedral`]
}

const tables = new Map<OtherColours, Promise<string>>()

async function tableOf(transfer: OtherColours): Promise<string> {
  const known = tables.get(transfer)
  if (known) {
    const path = await known.catch(() => undefined)
    if (path && (await exists(path))) return path
    // The system has tidied its temporary folder. Of all who find that out, one writes the table anew.
    if (tables.get(transfer) !== known) return tableOf(transfer)
  }
  const table = writeTable(transfer)
  tables.set(transfer, table)
  return table
}

async function writeTable(transfer: OtherColours): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-colours-"))
  process.once("exit", () => rmSync(folder, { recursive: true, force: true }))
  const lines = [`LUT_3D_SIZE ${SIDE}`]
  const at = (i: number) => i / (SIDE - 1)
  for (let blue = 0; blue < SIDE; blue++) {
    // The whole table at once would hold everybody up.
    await setImmediate()
    for (let green = 0; green < SIDE; green++) {
      for (let red = 0; red < SIDE; red++) {
        lines.push(
          sceneColour([at(red), at(green), at(blue)], transfer)
            .map((value) => value.toFixed(5))
            .join(" "),
        )
      }
    }
  }
  const path = join(folder, `${transfer}.cube`)
  await writeFile(path, `${lines.join("\n")}\n`)
  return path
}

function sceneColour(signal: Rgb, colours: OtherColours): Rgb {
  // Made for such screens as show a page, but with purer colours.
  if (colours === "bt2020" || colours === "p3") {
    const light = signal.map((value) => value ** SCREEN_GAMMA) as Rgb
    return (colours === "p3" ? fromP3 : toNarrowGamut)(light).map(
      (value) => clamp(value, 0, 1) ** (1 / SCREEN_GAMMA),
    ) as Rgb
  }
  const light = signal.map(colours === "pq" ? pqLight : hlgLight)
  const narrow = toNarrowGamut(light.map((nits) => nits / WHITE) as Rgb).map((value) => Math.max(0, value))
  const brightest = Math.max(...narrow)
  // All three alike, so that a bright sky stays as blue as it is.
  const held = brightest > SHOULDER ? soften(brightest) / brightest : 1
  return narrow.map((value) => (value * held) ** (1 / SCREEN_GAMMA)) as Rgb
}

const soften = (level: number) => 1 - (1 - SHOULDER) * Math.exp((SHOULDER - level) / (1 - SHOULDER))

/** Perceptual quantizer: a signal stands for a brightness. */
function pqLight(signal: number): number {
  const root = signal ** (32 / 2523)
  return 10_000 * (Math.max(0, root - 3424 / 4096) / (2413 / 128 - (2392 / 128) * root)) ** (16_384 / 2610)
}

/** Hybrid log-gamma: a signal stands for light at the camera, which a screen shows with more contrast. */
function hlgLight(signal: number): number {
  const scene = signal <= 0.5 ? signal ** 2 / 3 : (Math.exp((signal - 0.55991073) / 0.17883277) + 0.28466892) / 12
  return HLG_PEAK * scene ** 1.2
}

/** From the colours of BT.2020 to those of BT.709. */
const toNarrowGamut = ([red, green, blue]: Rgb): Rgb => [
  1.660491 * red - 0.587641 * green - 0.07285 * blue,
  -0.12455 * red + 1.1329 * green - 0.00835 * blue,
  -0.018151 * red - 0.100579 * green + 1.11873 * blue,
]

const fromP3 = ([red, green, blue]: Rgb): Rgb => [
  1.22494 * red - 0.22494 * green,
  -0.042057 * red + 1.042057 * green,
  -0.019638 * red - 0.078636 * green + 1.098274 * blue,
]
