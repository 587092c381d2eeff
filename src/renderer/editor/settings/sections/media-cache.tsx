/*
 * Shows how much space the drawn waveforms and thumbnails take, and clears them. The main process
 * measures and deletes; after clearing, the size is asked for again, so the note shows what is
 * really left.
 */
import { createSignal } from "solid-js"
import { counted } from "../../../../shared/numbers"
import { bridge } from "../../../host/bridge"
import { Setting, SettingControls, SettingNote } from "../../commands/settings/setting"
import { sizeText } from "../../speech/download-text"
import { Button } from "../../ui/buttons/button"
import { attempt, notify } from "../../ui/toast"
import { createAnswer } from "../answer"

export function MediaCacheSettings() {
  const [cache, { refetch }] = createAnswer(() => bridge.invoke("app:media-cache"))
  const [isClearing, setClearing] = createSignal(false)
  const measure = () => {
    const { bytes, projects } = cache.latest ?? {}
    // Compared with undefined because 0 projects is a real answer, which must not read as still
    // measuring.
    if (projects === undefined) return "Measuring…"
    return `${sizeText(bytes)} across ${counted(projects, "project")}`
  }

  async function clear(): Promise<void> {
    setClearing(true)
    await attempt(async () => {
      const freed = await bridge.invoke("app:clear-media-cache")
      notify(`Cleared ${sizeText(freed)} of waveforms and thumbnails.`)
    })
    // The button stays disabled until the new size is there. A failed measurement can't leave it
    // stuck, because createAnswer turns the failure into undefined and the next line still runs.
    await refetch()
    setClearing(false)
  }

  return (
    <Setting
      title="Waveforms and Thumbnails"
      words="cache disk space clear delete waveform peaks thumbnails filmstrip storage"
    >
      <p>
        Pelmor keeps the waveforms, filmstrip thumbnails and sync offsets it draws in each project's{" "}
        <code>.pelmor/cache</code> folder. Clearing them frees the space; they are made again when needed. Your media,
        transcripts and the footage index are not touched.
      </p>
      <SettingControls>
        <Button disabled={isClearing() || !cache.latest?.bytes} onClick={clear}>
          Clear Cache
        </Button>
        <SettingNote>{measure()}</SettingNote>
      </SettingControls>
    </Setting>
  )
}
