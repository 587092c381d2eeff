import { type Accessor, createSignal } from "solid-js"
import { BUILTIN_PRESETS, type ExportPreset } from "../../../../shared/export/presets"
import { type ExportConfig, normalizeExport } from "../../../../shared/export/settings"
import type { Main } from "../../project/main"
import { matchPreset } from "../settings/changes"
import type { Capabilities } from "../settings/choices"

/** What this machine can write, and whole settings under a name; a person's own belong to the app, not to a project. */
export interface Presets {
  /** Nothing until it is known. */
  capabilities: Accessor<Capabilities | null>
  all(): readonly ExportPreset[]
  /** The one that these settings are; a person's own before one of ours, or it could never be chosen and removed. */
  matching(settings: ExportConfig | null): ExportPreset | undefined
  isOwn(preset: ExportPreset): boolean
  save(name: string, settings: ExportConfig): Promise<void>
  remove(preset: ExportPreset): Promise<void>
}

const known = new WeakMap<Main, Presets>()

/** Asked of the main process once. */
export function exportPresets(main: Main): Presets {
  const presets = known.get(main) ?? createPresets(main)
  known.set(main, presets)
  return presets
}

function createPresets(main: Main): Presets {
  const [capabilities, setCapabilities] = createSignal<Capabilities | null>(null)
  const [own, setOwn] = createSignal<readonly ExportPreset[]>([])

  const readOwn = async () => setOwn(await main.invoke("export:presets").catch(own))
  main
    .invoke("export:capabilities")
    .catch(() => ({ prores: false, mp3: false }))
    .then(setCapabilities)
  void readOwn()

  function isWritable({ settings }: ExportPreset): boolean {
    const { format, video } = normalizeExport(settings)
    const can = capabilities()
    return !(format === "mp3" && can?.mp3 === false) && !(video.codec === "prores" && can?.prores === false)
  }

  const builtin = () => BUILTIN_PRESETS.filter(isWritable)
  return {
    capabilities,
    all: () => [...builtin(), ...own()],
    matching: (settings) => matchPreset(settings, [...own(), ...builtin()]),
    isOwn: ({ id }) => own().some((preset) => preset.id === id),
    async save(name, settings) {
      await main.invoke("export:preset-save", name, settings)
      await readOwn()
    },
    async remove({ id }) {
      await main.invoke("export:preset-delete", id).catch(() => {})
      await readOwn()
    },
  }
}
