import { randomUUID } from "node:crypto"
import { readFile } from "node:fs/promises"
import { type ExportPreset, PRESET_NAME_MAX } from "../../../shared/export/presets"
import { type ExportConfig, normalizeExport } from "../../../shared/export/settings"
import { invalidInput } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import { readAppState, writeAppState } from "../../files/app-state"
import { jsonText } from "../../files/json"
import { serial } from "../../files/serial"

/** A person's own presets, in a file that all projects share. */
export class UserPresets {
  constructor(private readonly file: string) {}

  list(): Promise<ExportPreset[]> {
    return this.#read().catch(() => [])
  }

  /** Settings under a name that is there already take the place of the old ones. */
  save(name: string, settings: ExportConfig): Promise<ExportPreset> {
    return serial(this.file, async () => {
      const clean = name.trim().replace(/\s+/g, " ").slice(0, PRESET_NAME_MAX)
      if (!clean) throw invalidInput("Give the preset a name.")
      const presets = await this.#read()
      const isSame = (preset: ExportPreset) => preset.name.toLowerCase() === clean.toLowerCase()
      const at = presets.findIndex(isSame)
      const id = presets[at]?.id ?? `user-${randomUUID().slice(0, 8)}`
      // Filled in, so that it keeps its meaning when a default changes.
      const saved = { id, name: clean, note: "", settings: normalizeExport(settings) }
      await this.#write(at < 0 ? [...presets, saved] : presets.with(at, saved))
      return saved
    })
  }

  /** Whether there was one to remove. */
  remove(id: string): Promise<boolean> {
    return serial(this.file, async () => {
      const presets = await this.#read()
      const left = presets.filter((preset) => preset.id !== id)
      if (left.length === presets.length) return false
      await this.#write(left)
      return true
    })
  }

  /** A file that makes no sense is moved aside; one that can't be read may be whole, so that fails. */
  async #read(): Promise<ExportPreset[]> {
    await readFile(this.file).catch((error) => {
      if (error.code !== "ENOENT") throw error
    })
    const kept = await readAppState<unknown>(this.file, [])
    return Array.isArray(kept) ? kept.filter(isPreset) : []
  }

  #write(presets: readonly ExportPreset[]): Promise<void> {
    return writeAppState(this.file, jsonText(presets))
  }
}

function isPreset(value: unknown): value is ExportPreset {
  if (!isRecord(value)) return false
  const { id, name, settings } = value
  return typeof id === "string" && typeof name === "string" && name.trim() !== "" && isRecord(settings)
}
