import { join } from "node:path"
import { Failure } from "../../../shared/failure"
import { walkFolder } from "../../files/folders/walk-folder"
import { makeFolder } from "../../files/paths"
import { brokenOff, receive } from "../../files/writing/receive"
import { log } from "../../log/log"
import { changeState, clearStaging, type LibraryPlace, newStaging, replaceSkill } from "./installed"
import type { LibrarySkill } from "./skill-index"
import { refused, unpackSkill } from "./unpack"

/** Downloads a skill and puts it in place. Until it is whole, the version before it stays as it is. */
export async function installSkill(
  place: LibraryPlace,
  skill: LibrarySkill,
  onPercent: (percent: number) => void,
): Promise<void> {
  const { name, version, sha256 } = skill
  const staging = newStaging(place, name)
  const [archive, unpacked] = [join(staging, "package.tar.gz"), join(staging, "skill")]
  try {
    await makeFolder(unpacked)
    await download(skill, archive, onPercent)
    await unpackSkill(archive, unpacked, name)
    const { files } = await walkFolder(unpacked)
    await place.made.add(...files.map((file) => join(unpacked, file)))
    await replaceSkill(join(place.folder, name), unpacked, staging)
    await changeState(place, ({ installed }) => {
      installed[name] = { version, sha256, installedAt: Date.now() }
    })
    log("info", `[library] installed ${name} ${version}`)
  } finally {
    await clearStaging(place, name, staging)
  }
}

async function download(
  { name, url, size, sha256 }: LibrarySkill,
  file: string,
  onPercent: (percent: number) => void,
): Promise<void> {
  // However slow a line is: only a server that falls silent is given up, and Node.js does that.
  const reply = await fetch(url).catch(broke)
  if (!reply.ok || !reply.body) {
    await reply.body?.cancel()
    throw new Failure("network", `the ${name} package answered ${reply.status}`)
  }
  const onBytes = (received: number) => onPercent(Math.floor((received / size) * 100))
  const { bytes, sum } = await receive(reply.body, file, { most: size, onBytes }).catch(broke)
  if (bytes > size) throw refused(`The ${name} package is larger than the library says.`)
  if (bytes !== size) throw refused(`The ${name} package is ${bytes} bytes; the library says ${size}.`)
  if (sum !== sha256) throw refused(`The ${name} package failed its checksum. Try again later.`)

  function broke(error: unknown): never {
    throw brokenOff(`the ${name} package`, error)
  }
}
