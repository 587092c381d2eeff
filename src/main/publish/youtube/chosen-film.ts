import { type FileHandle, open } from "node:fs/promises"
import { fileStamp } from "../../../shared/media/stamp"
import { UploadError } from "./patience"

/**
 * The file that the person pressed Publish for, held open from then on: another film that is exported over it meanwhile
 * has its name, and isn't sent.
 */
export class ChosenFilm {
  private constructor(
    readonly path: string,
    readonly file: FileHandle,
    readonly size: number,
    readonly stamp: string,
  ) {}

  /** `chosen` is the stamp of the file as it was chosen, if a restart lies between. */
  static async hold(path: string, chosen?: string): Promise<ChosenFilm> {
    const file = await open(path, "r").catch(() => {
      throw new UploadError(`Pelmor cannot read ${path}. Check the file is still there, or export it again.`, "refused")
    })
    const now = await file.stat()
    const film = new ChosenFilm(path, file, now.size, fileStamp(now))
    if (chosen === undefined || chosen === film.stamp) return film
    await film.release()
    throw otherFilm()
  }

  /** Some programs write into the file itself. */
  async requireSame(): Promise<void> {
    if (fileStamp(await this.file.stat()) !== this.stamp) throw otherFilm()
  }

  release(): Promise<void> {
    return this.file.close()
  }
}

const otherFilm = () =>
  new UploadError(
    "The file isn't the one that you chose any more: another film was saved over it, so nothing was published. Retry to publish it as it is now.",
    "changed",
  )
