import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { fileOf, idOf } from "../../shared/source/address"
import type { CompileResult } from "../compiler/compile"
import { ifMissing } from "../files/if-missing"
import type { Projects } from "./projects"

const WRITTEN_ID = /\bid\s*=\s*(["'])([\w-]+)\1/g

/** Forgets how the editor showed elements that a good compile no longer found in their files. */
export async function pruneView(projects: Projects, project: string, { ok, files }: CompileResult): Promise<void> {
  if (!ok) return
  const { record, dir } = projects.state(project)
  const idsOf = async (file: string): Promise<[string, Set<string>]> => {
    const text = await readFile(join(dir, file), "utf8").catch(ifMissing(""))
    return [file, new Set(Array.from(text.matchAll(WRITTEN_ID), ([, , written]) => written!))]
  }
  const ids = new Map(await Promise.all(files.map(idsOf)))
  await projects.view?.prune(record.id, files, (source) => {
    const [file, name] = [fileOf(source), idOf(source)]
    // Elements that are counted, looped or keyed don't stand in the text by their address.
    return !/^[\w-]+$/.test(name) || ids.get(file)?.has(name) === true
  })
}
