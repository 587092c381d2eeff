import { isHighDefinition, type ProbeResult } from "../../../../../shared/media/probe"
import { bridge } from "../../../bridge"
import type { SourceFile } from "../../sources"
import { type Film, openFilm } from "./film"
import { bytesFrom } from "./film-data"
import { decoderConfig } from "./film-decoder"

/** The films that the browser can decode, each opened once for all clips that are cut from it. */
export class Films {
  readonly #films = new Map<string, Promise<Film | undefined>>()

  open(file: SourceFile): Promise<Film | undefined> {
    const film = this.#films.get(file.url) ?? openDecodable(file).catch(() => undefined)
    this.#films.set(file.url, film)
    return film
  }

  /** The browser failed on it. */
  giveUp({ url }: SourceFile): void {
    this.#films.set(url, Promise.resolve(undefined))
  }
}

async function openDecodable({ url, abs, info }: SourceFile): Promise<Film | undefined> {
  const film = await openFilm(bytesFrom(url))
  if (!film) return undefined
  const probed = info.type === "remote" ? undefined : await bridge.invoke("media:probe", undefined, abs)
  // Only ffmpeg brings these colours to the scene's, and stretches pixels that aren't square.
  if (probed?.tracks.some(({ otherColours }) => otherColours) || isStretched(film, probed)) return undefined
  film.config.colorSpace = coloursOf(probed, film)
  const { supported } = await VideoDecoder.isConfigSupported(decoderConfig(film))
  return supported ? film : undefined
}

/** The film's index may not tell of it, though the stream does. */
function isStretched({ width, height, turns }: Film, probed: ProbeResult | undefined): boolean {
  const track = probed?.tracks.find(({ type }) => type === "video")
  if (!track?.width || !track.height) return false
  const shape = turns % 2 === 0 ? track.width / track.height : track.height / track.width
  return Math.abs(shape / (width / height) - 1) > 0.01
}

/** How players read the colours. The decoder alone would take every film that doesn't say for high definition. */
function coloursOf(probed: ProbeResult | undefined, { width, height }: Film): VideoColorSpaceInit {
  const track = probed?.tracks.find(({ type }) => type === "video")
  const matrix = track?.colorSpace ?? (isHighDefinition(width, height) ? "bt709" : "smpte170m")
  return {
    matrix: (matrix === "bt2020nc" ? "bt2020-ncl" : matrix) as VideoMatrixCoefficients,
    // The picture's colours are as they are, whatever screen they were made for.
    primaries: "bt709",
    transfer: "bt709",
    fullRange: track?.isFullRange ?? false,
  }
}
