/*
 * Follows the file name in the draft: choosing a picture or keeping a frame only changes that
 * name, and `show` then loads the picture and its problems. `show` doesn't run by itself, so
 * whoever changes the draft has to call it.
 */
import { createSignal } from "solid-js"
import type { Problem } from "../../../../../shared/publish/checks"
import type { Main } from "../../../project/main"
import { errText } from "../../../ui/toast"
import type { KeptDraft } from "./kept-draft"

interface ThumbnailParts extends Pick<KeptDraft, "draft" | "change"> {
  id: string
  main: Main
  fail(sentence: string): void
}

/** The picture that the draft names: a file beside the film. */
export function createThumbnail({ id, main, draft, change, fail }: ThumbnailParts) {
  const [image, setImage] = createSignal<string | null>(null)
  const [problems, setProblems] = createSignal<readonly Problem[]>([])
  return {
    /** As data. */
    image,
    problems,
    /** Reads what the draft names now. */
    async show(): Promise<void> {
      const name = draft().thumbnail
      // Each request fails on its own: an unreadable picture still gets its problems. Without a
      // name both are cleared.
      const [found, wrong] = name
        ? await Promise.all([
            main.invoke("publish:image", id, name).catch(() => null),
            main.invoke("publish:check-thumbnail", id, name).catch(() => []),
          ])
        : [null, []]
      // The draft may have named another file during the wait. This older answer must not replace
      // the newer one.
      if (draft().thumbnail !== name) return
      setImage(found)
      setProblems(wrong)
    },
    async choose(): Promise<void> {
      const picked = await main.invoke("publish:pick-thumbnail", id).catch(() => null)
      if (picked) change({ thumbnail: picked })
    },
    /** Keeps a frame of the film beside it. */
    async keepFrame(take: () => { name: string; image: Uint8Array } | null): Promise<void> {
      try {
        const frame = take()
        // Taking the frame lies inside the `try` too, so its failure is also told. Null changes
        // nothing.
        if (frame) change({ thumbnail: await main.invoke("publish:save-frame", id, frame.name, frame.image) })
      } catch (failure) {
        fail(`Could not save the frame: ${errText(failure)}`)
      }
    },
  }
}
