import { type LottieClip, openLottie } from "../lottie/clip"
import type { SourceFile, Sources } from "./sources"

interface Opened {
  file: SourceFile
  clip?: LottieClip
  hasFailed?: boolean
  opening: Promise<void>
}

/** The open Lottie files by address; one serves all elements that show it. */
export class Lotties {
  readonly #files = new Map<string, Opened>()
  #isClosed = false

  constructor(
    private readonly sources: Sources,
    private readonly onLoad: () => void,
  ) {}

  get(file: SourceFile): LottieClip | undefined {
    return this.#open(file).clip
  }

  hasFailed(file: SourceFile): boolean {
    return this.#open(file).hasFailed === true
  }

  /** What the animation needs and doesn't have, in sentences. */
  lacks(file: SourceFile): readonly string[] {
    return this.#open(file).clip?.lacks ?? []
  }

  async read(file: SourceFile): Promise<void> {
    await this.#open(file).opening
  }

  /** An open animation keeps memory that only closing it gives back. */
  close(): void {
    this.#isClosed = true
    for (const { clip } of this.#files.values()) clip?.close()
    this.#files.clear()
  }

  #open(file: SourceFile): Opened {
    const known = this.#files.get(file.url)
    if (known) return known
    // What the file was before it was replaced.
    for (const [url, { file: other, clip }] of this.#files) {
      if (other.abs !== file.abs) continue
      clip?.close()
      this.#files.delete(url)
    }
    const opened: Opened = {
      file,
      opening: openLottie(file)
        .then(
          (clip) => {
            if (this.#isClosed || this.#files.get(file.url) !== opened) return clip.close()
            opened.clip = clip
            this.sources.report(file, undefined, clip.facts.warnings)
          },
          (error: Error) => {
            opened.hasFailed = true
            this.sources.report(file, error.message)
          },
        )
        .finally(this.onLoad),
    }
    this.#files.set(file.url, opened)
    return opened
  }
}
