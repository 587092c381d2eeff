// A skill's files as people look at them: what it refers to, how things move in it, whole films, and the rest.

export interface SkillFile {
  /** From the skill's folder, with "/" between folders. */
  path: string
  bytes: number
}

export type MediaKind = "video" | "image" | "audio"

export interface Reference {
  path: string
  bytes: number
  kind: MediaKind
  /** What a study of it found. */
  notes?: string
  overview?: string
  /** Runs of frames around its best moments. */
  strips: string[]
}

export interface Motion {
  path: string
  name: string
  /** Pictures of it moving. */
  frames: string[]
}

export interface Example {
  slug: string
  video?: string
  poster?: string
  files: string[]
  bytes: number
}

const KINDS: Record<MediaKind, string> = {
  video: "mp4 mov m4v webm mkv avi",
  image: "png jpg jpeg webp gif",
  audio: "mp3 m4a wav aac ogg flac",
}

/**
 * Goes by the text after the last dot, in lower case: "Clip.MOV" is a video. Without a dot
 * lastIndexOf gives -1, so the whole path is looked up. An extension that no list holds gives
 * undefined.
 */
export function mediaKind(path: string): MediaKind | undefined {
  const extension = path.slice(path.lastIndexOf(".") + 1).toLowerCase()
  return (Object.keys(KINDS) as MediaKind[]).find((kind) => KINDS[kind].split(" ").includes(extension))
}

export function sortFiles(files: readonly SkillFile[]) {
  const paths = files.map(({ path }) => path)
  const there = (path: string) => (paths.includes(path) ? path : undefined)

  const references = files.flatMap(({ path, bytes }): Reference[] => {
    // Only files directly in references/ count. A frame in references/hook.mp4.frames/ has a
    // further slash and fails the pattern, and hook.mp4.md fails on its extension.
    const kind = /^references\/[^/]+$/.test(path) ? mediaKind(path) : undefined
    if (!kind) return []
    const frames = `${path}.frames/`
    const strips = paths.filter((other) => other.startsWith(frames) && !other.endsWith("overview.png"))
    return [{ path, bytes, kind, notes: there(`${path}.md`), overview: there(`${frames}overview.png`), strips }]
  })
  const motion = paths.flatMap((path): Motion[] => {
    const name = /^motion\/([^/]+)\.jsx$/.exec(path)?.[1]
    if (!name) return []
    const stem = `motion/${name}`
    // What follows the stem must be ".png", or a dash, digits and ".png": title-pop-2.png leaves
    // "-2.png" and fits, while title-popper.png leaves "per.png" and doesn't.
    const isFrame = (other: string) => other.startsWith(stem) && /^(-\d+)?\.png$/.test(other.slice(stem.length))
    return [{ path, name, frames: paths.filter(isFrame) }]
  })

  // The paths that references and motion have claimed, so that "other" gets what is left. Notes
  // and overview may be undefined here, which matches no path.
  const shown = new Set([
    ...references.flatMap(({ path, notes, overview, strips }) => [path, notes, overview, ...strips]),
    ...motion.flatMap(({ path, frames }) => [path, ...frames]),
  ])
  return {
    references,
    motion,
    examples: examplesIn(files),
    other: files.filter(({ path }) => !shown.has(path) && !exampleOf(path)),
    bytes: files.reduce((sum, { bytes }) => sum + bytes, 0),
  }
}

/**
 * Needs a slash after the folder's name, so a file lying directly in examples/ belongs to no
 * example and ends up in "other".
 */
const exampleOf = (path: string) => /^examples\/([^/]+)\//.exec(path)?.[1]

function examplesIn(files: readonly SkillFile[]): Example[] {
  const found = new Map<string, Example>()
  for (const { path, bytes } of files) {
    const slug = exampleOf(path)
    if (!slug) continue
    // The first file of a slug makes its entry. Later ones get the same object back and add to it,
    // so setting it again changes nothing.
    const example = found.get(slug) ?? { slug, files: [], bytes: 0 }
    found.set(slug, example)
    example.files.push(path)
    example.bytes += bytes
    if (path === `examples/${slug}/preview.mp4`) example.video = path
    if (path === `examples/${slug}/preview.jpg`) example.poster = path
  }
  return [...found.values()].sort((a, b) => a.slug.localeCompare(b.slug))
}
