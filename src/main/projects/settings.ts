import { isRecord } from "../../shared/is-record"
import { cleanGlossary, type Glossary } from "../../shared/text/glossary"
import type { PackageJson } from "../files/project/package-json"

// The app's own settings of a project: the key "pelmor" of its package.json. Each writer keeps the fields of the others.

const KEY = "pelmor"

/** Words of letters and digits in lower case, joined by single hyphens. */
export const SKILL_NAME = /^[a-z0-9]+(-[a-z0-9]+)*$/

export function projectSettings(pkg: PackageJson | undefined): Record<string, unknown> {
  const settings = pkg?.[KEY]
  return isRecord(settings) ? settings : {}
}

/** The skills that the project uses, in the order the person picked them. */
export function usedSkills(pkg: PackageJson | undefined): string[] {
  const { skills } = projectSettings(pkg)
  const names = Array.isArray(skills) ? skills : []
  return [...new Set(names.filter((name) => typeof name === "string" && SKILL_NAME.test(name)))]
}

/** The package with a skill turned on, as the last of its skills, or off. */
export function withUsedSkill(pkg: PackageJson, name: string, on: boolean): PackageJson {
  if (!SKILL_NAME.test(name)) throw new Error(`"${name}" is not a skill name.`)
  const others = usedSkills(pkg).filter((used) => used !== name)
  return withSetting(pkg, "skills", on ? [...others, name] : others)
}

export function glossarySetting(pkg: PackageJson | undefined): Glossary {
  return cleanGlossary(projectSettings(pkg).glossary)
}

export function withGlossary(pkg: PackageJson, glossary: Glossary): PackageJson {
  return withSetting(pkg, "glossary", glossary)
}

/** The package with one setting behind the others; an empty one is left out. */
function withSetting(pkg: PackageJson, name: string, value: object): PackageJson {
  const { [name]: _, ...others } = projectSettings(pkg)
  return { ...pkg, [KEY]: Object.keys(value).length > 0 ? { ...others, [name]: value } : others }
}
