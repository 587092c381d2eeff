import { randomUUID } from "node:crypto"
import { type ExportPreset, PRESET_NAME_MAX } from "../../shared/export/presets"
import { type ExportConfig, normalizeExport } from "../../shared/export/settings"
import { invalidInput } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { beginningOf } from "../../shared/text/beginning"
import { readAppState, writeAppState } from "../files/app-state/app-state"
import { jsonText } from "../files/content/json"
import { serial } from "../files/serial"

/** A person's own presets, in a file that all projects share. */
export class UserPresets {
  constructor(private readonly file: string) {}

  async list(): Promise<ExportPreset[]> {
    const entries = await this.#read().catch((): unknown[] => [])
    return entries.filter(isPreset)
  }

  /** Settings under a name that is there already take the place of the old ones. */
  save(name: string, settings: ExportConfig): Promise<ExportPreset> {
    return serial(this.file, async () => {
      const clean = beginningOf(name.trim().replace(/\s+/g, " "), PRESET_NAME_MAX)
      if (!clean) throw invalidInput("Give the preset a name.")
      const entries = await this.#read()
      const isSame = (entry: unknown): entry is ExportPreset =>
        isPreset(entry) && entry.name.toLowerCase() === clean.toLowerCase()
      const old = entries.find(isSame)
      const id = old?.id ?? `user-${randomUUID().slice(0, 8)}`
      // Filled in, so that it keeps its meaning when a default changes.
      const saved = { ...old, id, name: clean, note: "", settings: normalizeExport(settings) }
      await this.#write(old ? entries.with(entries.indexOf(old), saved) : [...entries, saved])
      return saved
    })
  }

  /** Whether there was one to remove. */
  remove(id: string): Promise<boolean> {
    return serial(this.file, async () => {
      const entries = await this.#read()
      const left = entries.filter((entry) => !isPreset(entry) || entry.id !== id)
      if (left.length === entries.length) return false
      await this.#write(left)
      return true
    })
  }

  /** All that the file holds, also what only a newer version understands. */
  #read(): Promise<unknown[]> {
    return readAppState<unknown[]>(this.file, [], Array.isArray)
  }

  #write(entries: readonly unknown[]): Promise<void> {
    return writeAppState(this.file, jsonText(entries))
  }
}

function isPreset(value: unknown): value is ExportPreset {
  if (!isRecord(value)) return false
  const { id, name, settings } = value
  return typeof id === "string" && typeof name === "string" && name.trim() !== "" && isRecord(settings)
}
