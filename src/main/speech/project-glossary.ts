import { isDeepStrictEqual } from "node:util"
import { SCRIPT_FILE } from "../../shared/narration/narration"
import { parseScript } from "../../shared/narration/script"
import {
  cleanGlossary,
  type Glossary,
  mergeGlossaries,
  pronounceGlossary,
  withoutTerms,
} from "../../shared/text/glossary"
import { ifUnreadable } from "../files/if-missing"
import { readOwn } from "../files/project/own-files"
import { readPackageJson, updatePackageJson } from "../files/project/package-json"
import { glossarySetting, withGlossary } from "../projects/settings"

/** The terms that a project's recordings are corrected by: those that it keeps, and what its narration says otherwise. */
export async function readProjectGlossary(dir: string): Promise<Glossary> {
  const script = await readOwn(dir, SCRIPT_FILE).catch(ifUnreadable(null))
  const { pronounce } = parseScript(script ?? "").meta
  return mergeGlossaries(
    pronounceGlossary(pronounce),
    glossarySetting(await readPackageJson(dir).catch(ifUnreadable(undefined))),
  )
}

/** Keeps terms for all later recordings of a project, and forgets others. */
export async function updateProjectGlossary(dir: string, terms: Glossary, removed: readonly string[]): Promise<void> {
  await updatePackageJson(dir, (pkg) => {
    const before = glossarySetting(pkg)
    const after = cleanGlossary(mergeGlossaries(withoutTerms(before, removed), terms))
    // The order counts: of two alike, the first term wins.
    if (isDeepStrictEqual(Object.entries(before), Object.entries(after))) return false
    Object.assign(pkg, withGlossary(pkg, after))
  })
}
