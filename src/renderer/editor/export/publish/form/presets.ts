import { createSignal } from "solid-js"
import type { PublishPreset } from "../../../../../main/publish/drafts"
import type { YouTubeDraft } from "../../../../../shared/publish/draft"
import type { EditorProject } from "../../../project/editor-project"

/** What a series' videos have in common, under names that the project keeps. */
export function createPublishPresets({ id, main }: Pick<EditorProject, "id" | "main">) {
  const [all, setAll] = createSignal<readonly PublishPreset[]>([])
  const read = async () => setAll(await main.invoke("publish:presets", id))
  read().catch(() => {})
  return {
    all,
    async save(name: string, draft: YouTubeDraft): Promise<void> {
      await main.invoke("publish:preset-save", id, name, draft)
      await read()
    },
    async remove(preset: string): Promise<void> {
      setAll(await main.invoke("publish:preset-delete", id, preset))
    },
  }
}

/** The preset that a draft is now. */
export function matchingPreset(draft: YouTubeDraft, presets: readonly PublishPreset[]): PublishPreset | undefined {
  const text = ({ tags = [], categoryId, visibility, playlistId, madeForKids }: PublishPreset["settings"]) =>
    JSON.stringify([tags, categoryId, visibility, playlistId, madeForKids])
  return presets.find(({ settings }) => text(settings) === text(draft))
}

/** One without tags or a playlist takes away those that were there. */
export const presetPatch = ({ settings }: PublishPreset): Partial<YouTubeDraft> => ({
  tags: [],
  playlistId: undefined,
  ...settings,
})
