import type { ExportConfig } from "../../shared/export/settings"
import { isRecord } from "../../shared/is-record"
import type { PackageJson } from "../files/project/package-json"
import { projectSettings } from "../projects/settings"

// Each scene keeps how it was last exported in its project's package.json. Scenes are named by project source, and one
// may well be called "constructor".

export function exportSettings(pkg: PackageJson, sceneId: string): ExportConfig | null {
  const scenes = scenesIn(pkg)
  const settings = Object.hasOwn(scenes, sceneId) ? scenes[sceneId] : null
  return isRecord(settings) ? settings : null
}

export function withExportSettings(pkg: PackageJson, sceneId: string, settings: ExportConfig): PackageJson {
  return { ...pkg, pelmor: { ...projectSettings(pkg), export: { ...scenesIn(pkg), [sceneId]: settings } } }
}

function scenesIn(pkg: PackageJson): Record<string, unknown> {
  const { export: scenes } = projectSettings(pkg)
  return isRecord(scenes) ? scenes : {}
}
