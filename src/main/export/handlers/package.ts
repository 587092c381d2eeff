/*
 * Reads and changes two settings in a project's package.json: the skills it uses and how a scene
 * is exported. Both handlers go through settled, which only reads when it gets no change, and both
 * answer from the package it returns, so a caller sees the state after its own change.
 */
import type { ExportConfig } from "../../../shared/export/settings"
import { missingFolder } from "../../files/project/missing-folder"
import { type PackageJson, readPackageJson, updatePackageJson } from "../../files/project/package-json"
import type { Projects } from "../../projects/projects"
import { usedSkills, withUsedSkill } from "../../projects/settings"
import { exportSettings, withExportSettings } from "../export-settings"

/** The app's own settings in a project's package.json. */
export function packageHandlers({ projects }: { projects: Projects }) {
  /** The package as it is, or after a change. */
  const settled = async (project: string, change?: (pkg: PackageJson) => PackageJson): Promise<PackageJson> => {
    const { name, dir } = projects.get(project)
    if (!change) return readPackageJson(dir)
    const mustExist = missingFolder(name, "its settings were not changed")
    // Object.assign copies keys and deletes none, so a key that the change leaves out of its
    // result stays in the package.
    return (await updatePackageJson(dir, (pkg) => void Object.assign(pkg, change(pkg)), { mustExist })).pkg
  }

  return {
    "project:skills-used": async (project: string, skill?: string, on?: boolean) => {
      // Only an explicit false switches a skill off.
      const pkg = await settled(project, skill ? (pkg) => withUsedSkill(pkg, skill, on !== false) : undefined)
      // Comes after the awaited write, so listeners that read the package find the new state.
      if (skill) projects.emit("skills", projects.get(project).id)
      return usedSkills(pkg)
    },
    "project:export-settings": async (project: string, scene: string, settings?: ExportConfig) => {
      const pkg = await settled(project, settings ? (pkg) => withExportSettings(pkg, scene, settings) : undefined)
      return exportSettings(pkg, scene)
    },
  }
}
