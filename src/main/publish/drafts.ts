import { Failure, invalidInput } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { DEFAULT_YOUTUBE_DRAFT, readYouTubeDraft, type YouTubeDraft } from "../../shared/publish/draft"
import { readPackageJson, updatePackageJson } from "../files/project/package-json"
import { projectSettings } from "../projects/settings"

// Each scene's publish form, and the presets of a series, in the project's package.json.

const PRESET_KEYS = ["tags", "categoryId", "visibility", "playlistId", "madeForKids"] as const
const NAME_MAX = 60

export interface PublishPreset {
  id: string
  name: string
  platform: "youtube"
  /** What a series has in common: never a title or a description. */
  settings: Partial<Pick<YouTubeDraft, (typeof PRESET_KEYS)[number]>>
}

type Settings = Record<string, unknown>

const settingsIn = (pkg: Settings): Settings => {
  const { publish } = projectSettings(pkg)
  return isRecord(publish) ? publish : {}
}

/** Changes the publish settings, and keeps every other key in its place. */
async function change<T>(dir: string, next: (settings: Settings) => [settings: Settings, answer: T]): Promise<T> {
  let answer: T
  await updatePackageJson(dir, (pkg) => {
    const [publish, given] = next(settingsIn(pkg))
    answer = given
    pkg.pelmor = { ...projectSettings(pkg), publish }
  })
  return answer!
}

const draftsIn = ({ youtube }: Settings) => (isRecord(youtube) ? youtube : {})

/** Null for a scene that has none. */
export async function youtubeDraftOf(dir: string, sceneId: string): Promise<YouTubeDraft | null> {
  const drafts = draftsIn(settingsIn(await readPackageJson(dir)))
  return Object.hasOwn(drafts, sceneId) ? readYouTubeDraft(drafts[sceneId]) : null
}

/** By scene. */
export async function youtubeDraftsOf(dir: string): Promise<Record<string, YouTubeDraft>> {
  const drafts = Object.entries(draftsIn(settingsIn(await readPackageJson(dir))))
  return Object.fromEntries(drafts.map(([scene, draft]) => [scene, readYouTubeDraft(draft)]))
}

/** What a form begins with that nobody has filled in: a Short has the text of the long video that it belongs to. */
export async function firstDraft(dir: string, scene: string, title: string, isShort: boolean): Promise<YouTubeDraft> {
  const own = { ...DEFAULT_YOUTUBE_DRAFT, title }
  if (!isShort) return own
  const others = Object.entries(await youtubeDraftsOf(dir)).filter(([id, draft]) => id !== scene && draft.title.trim())
  const long = others.at(-1)?.[1]
  if (!long) return own
  const { description, tags, categoryId } = long
  return { ...own, title: long.title, description, tags, categoryId }
}

export const saveYouTubeDraft = (dir: string, sceneId: string, draft: unknown) =>
  putDraft(dir, sceneId, () => readYouTubeDraft(draft))

/** Changes the given fields only. */
export const mergeYouTubeDraft = (dir: string, sceneId: string, patch: Partial<Record<keyof YouTubeDraft, unknown>>) =>
  putDraft(dir, sceneId, (before) => {
    const given = Object.entries(patch).filter(([, value]) => value !== undefined)
    return readYouTubeDraft({ ...Object(before), ...Object.fromEntries(given) })
  })

function putDraft(dir: string, sceneId: string, next: (before: unknown) => YouTubeDraft): Promise<YouTubeDraft> {
  return change(dir, (settings) => {
    const drafts = draftsIn(settings)
    const draft = next(Object.hasOwn(drafts, sceneId) ? drafts[sceneId] : undefined)
    const youtube = Object.fromEntries([...Object.entries(drafts).filter(([id]) => id !== sceneId), [sceneId, draft]])
    return [{ ...settings, youtube }, draft]
  })
}

export const publishPresets = async (dir: string) => presetsIn(settingsIn(await readPackageJson(dir)))

export function savePublishPreset(dir: string, given: string, draft: unknown): Promise<PublishPreset> {
  const name = given.trim()
  if (!name) throw invalidInput("Give the preset a name.")
  if (name.length > NAME_MAX) throw invalidInput(`Keep the preset's name to ${NAME_MAX} characters.`)
  return change(dir, (settings) => {
    const presets = presetsIn(settings)
    const same = presets.find((preset) => preset.name.toLowerCase() === name.toLowerCase())
    const id = same?.id ?? `p${Date.now().toString(36)}`
    const preset: PublishPreset = { id, name, platform: "youtube", settings: presetSettings(readYouTubeDraft(draft)) }
    return [{ ...settings, presets: [...presets.filter((other) => other !== same), preset] }, preset]
  })
}

export function deletePublishPreset(dir: string, id: string): Promise<PublishPreset[]> {
  return change(dir, (settings) => {
    const presets = presetsIn(settings).filter((preset) => preset.id !== id)
    return [{ ...settings, presets }, presets]
  })
}

function presetsIn({ presets }: Settings): PublishPreset[] {
  return (Array.isArray(presets) ? presets : []).flatMap((preset): PublishPreset[] => {
    if (!isRecord(preset)) return []
    const { id, name } = preset
    if (typeof id !== "string" || typeof name !== "string") return []
    const stored: Settings = isRecord(preset.settings) ? preset.settings : {}
    const known = presetSettings(readYouTubeDraft(stored))
    const settings = Object.fromEntries(Object.entries(known).filter(([key]) => Object.hasOwn(stored, key)))
    return [{ id, name, platform: "youtube", settings }]
  })
}

function presetSettings(draft: YouTubeDraft): PublishPreset["settings"] {
  return Object.fromEntries(PRESET_KEYS.filter((key) => draft[key] !== undefined).map((key) => [key, draft[key]]))
}

export const notPublishable = (platform: unknown) =>
  new Failure("unsupported", `Pelmor cannot publish to ${platform} yet.`)
