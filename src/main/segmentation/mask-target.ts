import { basename, dirname, extname, isAbsolute, join, parse, posix } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { outputFile } from "../calls/output"
import { fromHome, isTaken } from "../files/paths"
import { madeFiles } from "../files/project/made-files"
import { ownMediaPlace } from "../files/project/own-files"
import { serial } from "../files/serial"

/** Where a mask goes: a file, which has a library path where it lies in a project's library. */
export interface MaskTarget {
  file: string
  src?: string
  /** The folder of the project whose library it is. */
  home?: string
}

interface Place {
  /** The project's folder. */
  dir?: string
  video: string
  /** Files that are about to be written. The one of a new name joins them. */
  reserved: Set<string>
}

/** The file that was asked for, or the next free name for a mask of that video. */
export async function maskTarget(output: string | undefined, place: Place): Promise<MaskTarget> {
  const { dir } = place
  if (!output) return dir === undefined ? { file: await outputFile(undefined, "mask", "mask") } : freeName(dir, place)
  if (/^[a-z][a-z0-9+.-]*:\/\//i.test(output)) throw invalidInput(`The mask cannot be written to a URL (${output}).`)
  const path = fromHome(output)
  if (isAbsolute(path)) return { file: await (await madeFiles()).placeFor(extname(path) ? path : `${path}.mask`) }
  if (dir === undefined) {
    throw new Failure(
      "no-project",
      `"${output}" is a library path, which needs a projectId — pass one, or pass an absolute path to write the mask elsewhere.`,
    )
  }
  return inLibrary(dir, withExtension(path, output), output)
}

function withExtension(path: string, output: string): string {
  const name = path.replace(/^\.\//, "").replace(/\/+$/, "")
  const extension = extname(name).toLowerCase()
  if (extension === "") return `${name}.mask`
  if (extension === ".mask") return name
  throw invalidInput(`A mask file ends in .mask (got "${output}").`)
}

async function inLibrary(dir: string, path: string, output: string): Promise<MaskTarget> {
  const src = join(path).replaceAll("\\", "/")
  if (src.startsWith("../")) throw invalidInput(`output must stay inside the project's library: ${output}`)
  const file = await (await madeFiles(dir)).placeFor(await ownMediaPlace(dir, join("assets", src)))
  return { src: posix.join(dirname(src), basename(file)), file, home: dir }
}

/** In turn, so that whoever asks first gets the first name. */
function freeName(dir: string, { video, reserved }: Place): Promise<MaskTarget> {
  const folder = `masks/${parse(video).name}`
  return serial(`mask-names#${join(dir, folder)}`, async () => {
    for (let number = 1; ; number++) {
      const name = `${folder}/Tracking ${number}.mask`
      const target = await inLibrary(dir, name, name)
      if (reserved.has(target.file) || (await isTaken(target.file))) continue
      reserved.add(target.file)
      return target
    }
  })
}
