/*
 * Holds what the settings know of the voice engines. One answer carries the engines, the default
 * engine and the settings; two resources carry the voices and models of the default engine and
 * load again when it changes or becomes ready. Changes go out through the bridge, and a refetch
 * then brings the answer in line with the main process.
 */
import { createEffect, createResource, createSignal, onCleanup } from "solid-js"
import type { Answered, Asked } from "../../../../main/ipc/channels"
import { bridge } from "../../../host/bridge"
import { attempt, errText, notify } from "../../ui/toast"
import { createAnswer } from "../answer"

export type Engine = Answered<"app:voice-engines">["engines"][number]
export type Voice = Answered<"app:voice-voices">[number]

const DOWNLOAD_READ_MS = 1000

/** What reads voiceovers, as the settings show and change it. */
export function createVoiceover() {
  const [answer, { refetch, mutate }] = createAnswer(() => bridge.invoke("app:voice-engines"))
  const [installing, setInstalling] = createSignal(0)
  const engines = () => answer.latest?.engines ?? []
  const engine = (id: string) => engines().find((engine) => engine.id === id)
  const current = () => engine(answer.latest?.defaultEngine ?? "")

  /** Changes where the engine in force may have other voices. */
  const listed = () => {
    // Gives the id only for a ready engine; createResource fetches nothing for false or undefined.
    // The same id again is no change, so reading the engines anew doesn't list the voices anew.
    const { id, ready } = current() ?? {}
    return ready && id
  }
  // A failure is returned as a value, because reading a failed resource throws and the settings
  // have to show the reason.
  const [voices, { refetch: listVoices }] = createResource(listed, async (id) => {
    try {
      return { list: await bridge.invoke("app:voice-voices", id) }
    } catch (error) {
      // On this very page the pointer to it is shortened: "Add a key in Settings > Voiceover."
      // becomes "Add a key below."
      return { error: errText(error).replace(" in Settings > Voiceover.", " below.") }
    }
  })
  // A failure counts as no models, which merely hides the choice of a model.
  const [models, { refetch: listModels }] = createResource(listed, (id) =>
    bridge.invoke("app:voice-models", id).catch(() => []),
  )
  /** Lists of the engine before say nothing about this one. */
  const lists = () => (listed() && !voices.loading ? voices.latest : undefined)

  createEffect(() => {
    // Polling lasts while an install asked for here is pending, even before a record shows its
    // download, or while any record has a download.
    if (!installing() && !engines().some(({ download }) => download)) return
    const reading = setInterval(refetch, DOWNLOAD_READ_MS)
    onCleanup(() => clearInterval(reading))
  })

  /** An account or a server that changed has other voices. */
  const relist = () => Promise.all([listVoices(), listModels()])

  return {
    engines,
    engine,
    current,
    settings: () => answer.latest?.settings,
    voices: (): readonly Voice[] => lists()?.list ?? [],
    /** Why there are none. */
    voiceError: () => (current()?.ready === false ? current()!.reason : lists()?.error),
    models: () => (listed() && !models.loading ? (models.latest ?? []) : []),

    /** What is chosen counts at once: the next press may already be about it. */
    async change(patch: Asked<"app:voice-update">[0]): Promise<void> {
      // An engine that the patch doesn't name keeps its voice and model. An empty string does
      // count as a choice, since ?? passes over only null and undefined.
      const { engine, voices = {}, models = {} } = patch
      mutate(
        (last) =>
          last && {
            ...last,
            defaultEngine: engine ?? last.defaultEngine,
            engines: last.engines.map((each) => ({
              ...each,
              voice: voices[each.id] ?? each.voice,
              model: models[each.id] ?? each.model,
            })),
          },
      )
      await attempt(() => bridge.invoke("app:voice-update", patch))
      await refetch()
      if (patch.custom) await relist()
    },

    /** An empty one takes the saved key away. */
    async saveKey({ id, label }: Engine, key: string): Promise<boolean> {
      const isSaved = await attempt(() => bridge.invoke("app:voice-set-key", id, key))
      if (!isSaved) return false
      notify(`${label} key ${key ? "saved" : "removed"}.`)
      // The engines are read first, because their ready flag decides whether there is anything to
      // list. The explicit relist matters when one key replaces another: id and ready stay the
      // same, so the resources wouldn't load again by themselves.
      await refetch()
      if (id === current()?.id) await relist()
      return true
    },

    async install({ id }: Engine): Promise<void> {
      // A count rather than a flag: when two engines install at once, polling has to go on until
      // both are done.
      setInstalling((count) => count + 1)
      await attempt(() => bridge.invoke("app:voice-install", id))
      setInstalling((count) => count - 1)
      await refetch()
    },
  }
}

export type Voiceover = ReturnType<typeof createVoiceover>
