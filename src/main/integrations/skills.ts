// The app's own skills, copied into the folder where an agent looks for some. Whatever the person changed there stays.

import { readdir, readFile, rm, rmdir } from "node:fs/promises"
import { dirname, join } from "node:path"
import { readJson } from "../files/content/json"
import { sha256 } from "../files/content/sums"
import { ifMissing, ifUnreadable, ifUnusable } from "../files/if-missing"
import { exists, pathWithin } from "../files/paths"
import { ownFile } from "../files/project/own-files"
import { writeFileAtomic } from "../files/writing/write-file"

/** Notes the sum of each file as it was installed: a file with another one now is the person's. */
const MANIFEST = ".pelmor-skills.json"

interface InstalledSkills {
  /** How many skills there are. */
  installed: number
  /** The files that the person had changed. */
  kept: string[]
}

export async function installSkills(from: string, to: string): Promise<InstalledSkills> {
  const skills = await skillsIn(from)
  if (skills.length === 0) return { installed: 0, kept: [] }
  const sums = await readJson<Record<string, string>>(join(to, MANIFEST), {})
  const kept: string[] = []
  for (const file of (await Promise.all(skills.map((skill) => filesIn(from, skill)))).flat()) {
    const bytes = await readFile(join(from, file))
    const place = await placeOf(to, file)
    const there = place && (await readFile(place).catch(ifMissing(undefined)))
    const [sum, sumThere] = [sha256(bytes), there && sha256(there)]
    if (!place || (sumThere && sumThere !== sum && sumThere !== sums[file])) {
      kept.push(file)
      continue
    }
    if (sumThere !== sum) await writeFileAtomic(place, bytes)
    sums[file] = sum
  }
  await writeFileAtomic(join(to, MANIFEST), JSON.stringify(sums, null, 1))
  return { installed: skills.length, kept }
}

/** Takes away what was installed, and gives the files that the person had changed: those stay. */
export async function removeSkills(from: string): Promise<string[]> {
  const sums = await readJson<Record<string, string>>(join(from, MANIFEST), {})
  const kept: string[] = []
  for (const [file, sum] of Object.entries(sums)) {
    const path = await placeOf(from, file)
    const there = path && (await readFile(path).catch(ifMissing(undefined)))
    if (!path || (there && sha256(there) !== sum)) {
      kept.push(file)
      continue
    }
    await rm(path, { force: true })
    await removeEmpty(dirname(path), from)
  }
  await rm(join(from, MANIFEST), { force: true })
  return kept
}

/**
 * Where a file of a skill is, or would be. None for one that a link leads to elsewhere: people link skills that they work
 * on from a folder of theirs. Nor for one that the list names outside, for it lies where others write.
 */
async function placeOf(skills: string, file: string): Promise<string | undefined> {
  const place = await ownFile(skills, file).catch(ifUnusable(undefined))
  return place === join(skills, file) ? place : undefined
}

/** Removes a folder that holds nothing any more, and those around it, up to `top`. */
async function removeEmpty(folder: string, top: string): Promise<void> {
  if (folder === top) return
  const isGone = await rmdir(folder).then(
    () => true,
    () => false,
  )
  if (isGone) await removeEmpty(dirname(folder), top)
}

async function skillsIn(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(ifUnreadable([]))
  const areSkills = await Promise.all(names.map((name) => exists(join(folder, name, "SKILL.md"))))
  return names.filter((_name, i) => areSkills[i])
}

/** Paths from the folder of all skills, with "/" on every system. */
async function filesIn(folder: string, skill: string): Promise<string[]> {
  const entries = await readdir(join(folder, skill), { recursive: true, withFileTypes: true })
  return entries
    .filter((entry) => !entry.isDirectory())
    .map((entry) => pathWithin(folder, join(entry.parentPath, entry.name))!)
}
