import { join } from "node:path"
import { kindOf } from "../../shared/media/assets"
import { listProjectFiles } from "../projects/source/listing"

/** Whoever drops a whole disk doesn't wait for its last folder. */
const LOOKED_AT = 500

/** The first films among files and in folders of the computer. */
export async function filmsAmong(paths: readonly string[], most: number): Promise<string[]> {
  const films: string[] = []
  for (const path of paths) {
    if (films.length >= most) break
    if (kindOf(path) === "video") films.push(path)
    else {
      // Nothing lies in a file.
      const { files } = await listProjectFiles(path, { maxFiles: LOOKED_AT })
      films.push(...files.filter((file) => kindOf(file) === "video").map((file) => join(path, file)))
    }
  }
  return films.slice(0, most)
}
