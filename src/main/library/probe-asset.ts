import { type AssetKind, type AssetProbe, assetProbe } from "../../shared/media/assets"
import { ifMissing } from "../files/if-missing"
import { probe } from "../media/probe"

/** What a library has to know of a file to find out what it is. */
interface UnknownAsset {
  /** By its name. */
  kind: AssetKind
  path: string
  source: string
  /** Of a sequence, the full paths in order. */
  frames?: readonly string[]
}

/** Reads what a file is, where it can be played, and what it really is: a ".json" holds captions or an animation. */
export async function probeAsset(file: UnknownAsset): Promise<{ kind: AssetKind; probed: AssetProbe }> {
  const { kind, source, frames } = file
  if (frames) {
    // All of them are as large as the first.
    const { width, height } = (await probe(frames[0]!).catch(ifMissing(undefined))) ?? {}
    return { kind, probed: { frames: frames.length, ...(width && height && { width, height }) } }
  }
  const isPlayed = kind === "video" || kind === "audio" || kind === "image"
  const result = isPlayed || mayBeLottie(file) ? await probe(source).catch(ifMissing(undefined)) : undefined
  if (result && isPlayed) return { kind, probed: assetProbe(kind, result) }
  return result?.type === "lottie" ? { kind: "lottie", probed: assetProbe("lottie", result) } : { kind, probed: {} }
}

export const mayBeLottie = ({ kind, path }: Pick<UnknownAsset, "kind" | "path">) =>
  kind === "transcript" && /\.json$/i.test(path)
