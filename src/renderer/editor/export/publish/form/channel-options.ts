/*
 * Loads through a resource keyed by the channel's id: without a connected channel nothing is
 * requested, and the fallbacks below apply.
 */
import { createResource } from "solid-js"
import { YOUTUBE_CATEGORIES } from "../../../../../shared/publish/checks"
import type { Main } from "../../../project/main"
import { errText } from "../../../ui/toast"
import { publishing } from "../account/accounts"

/** The connected channel's playlists and its country's categories, read anew for another channel. */
export function createChannelOptions(main: Main) {
  const [options, { refetch }] = createResource(
    () => publishing(main).account()?.profile.id,
    (_: string, { refetching }: { refetching: unknown }) => main.invoke("publish:youtube-options", refetching === true),
  )
  // The error is checked first because `latest` throws once a read has failed.
  const read = () => (options.error ? undefined : options.latest)
  return {
    playlists: () => read()?.playlists ?? [],
    // An empty list falls back too, so the menu has entries before any answer.
    categories: () => (read()?.categories.length ? read()!.categories : YOUTUBE_CATEGORIES),
    error: () => options.error && `Pelmor could not read your playlists: ${errText(options.error).replace(/\.$/, "")}.`,
    readAgain: () => void refetch(true),
  }
}
