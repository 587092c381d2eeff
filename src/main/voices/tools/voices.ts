/*
 * Lists the engines with their state, and the voices of one engine, narrowed by gender, language
 * and search. The engine is the one asked for or else the user's usual one, and its voices are
 * fetched only if it is ready. A list that can't be fetched doesn't fail the call: the answer
 * still has the engines and the default, with the reason beside an empty list.
 */
import { z } from "zod"
import { canceled, Failure } from "../../../shared/failure"
import { tool } from "../../calls/tool"
import type { EngineVoice } from "../engines/engine"
import { ENGINES, findEngine, voiceName } from "../engines/engines"
import type { EngineStatus, Voices } from "../voices"

/**
 * Only the list is cut, not the total: with 61 matches the answer has 60 voices, total 61 and a
 * hint to narrow the search.
 */
const VOICE_LIST_LIMIT = 60

export const voicesTool = (voices: Voices) =>
  tool({
    name: "voices",
    title: "List the voices",
    description:
      "Lists what can read text aloud: the engines, which of them are ready, and the voices of one. Pass a voice's id to voiceover or script_write as it stands. Without a wish of the user's, leave voice out there: the default is their choice.",
    example: { language: "en-GB" },
    input: {
      engine: z
        .string()
        .optional()
        .describe(`Whose voices: ${ENGINES.map(({ id }) => id).join(", ")}. Defaults to the user's.`),
      gender: z.enum(["female", "male"]).optional(),
      language: z.string().optional().describe('Only voices for this language or accent, such as "en-GB".'),
      search: z.string().optional().describe("Words of a voice's name or description."),
    },
    readOnly: true,
    async run({ engine: asked, ...filter }, { signal }) {
      const usual = await voices.defaultEngine()
      // An unknown name gives no engine and is refused below; it doesn't fall back on the user's
      // own, which would list the wrong voices unnoticed.
      const engine = asked ? findEngine(asked) : usual
      if (!engine) {
        const ids = ENGINES.map(({ id }) => id).join(", ")
        throw new Failure("not-found", `There is no voice engine "${asked}". Pass one of these: ${ids}.`)
      }
      const statuses = await voices.statuses()
      // Relies on the statuses having an entry for each engine that can be chosen; without one,
      // taking it apart would throw.
      const { ready, model } = statuses.find(({ id }) => id === engine.id)!
      let error: string | undefined
      const list = ready ? voices.voices(engine, signal) : Promise.resolve([])
      // An aborted call has to end as canceled, so that is checked before the error is turned into
      // a field of the answer.
      const all = await list.catch((reason: Error) => {
        if (signal.aborted) throw canceled()
        error = reason.message
        return []
      })
      const found = all.filter((voice) => isAsked(voice, filter))
      const { license, attributionRequired } = engine.rights(model)
      return {
        default: { engine: usual.id, voice: voiceName(usual, await voices.defaultVoice(usual)) },
        engines: statuses.map(shownEngine),
        engine: engine.id,
        error,
        total: found.length,
        voices: found.slice(0, VOICE_LIST_LIMIT).map(({ previewUrl: _, own, ...voice }) => ({
          ...voice,
          id: voiceName(engine, voice.id),
          ...(own && { own }),
        })),
        ...(found.length > VOICE_LIST_LIMIT && {
          more: `Showing ${VOICE_LIST_LIMIT} of ${found.length}. Pass search, gender or language to narrow them.`,
        }),
        ...{ license, attributionRequired },
      }
    },
  })

function isAsked(
  { id, name, gender, language, description }: EngineVoice,
  asked: { gender?: string; language?: string; search?: string },
): boolean {
  // Parts that a voice lacks become empty strings in the join, so they neither match nor break the
  // search.
  const text = [id, name, description, language].join(" ").toLowerCase()
  // Without a search this gives one empty word, which is found in any text, so every voice passes.
  const words = (asked.search ?? "").toLowerCase().split(/\s+/)
  // A voice that names no language passes any language filter, but one without a gender fails when
  // a gender is asked for. The language is compared by its beginning: "en" finds "en-GB", while
  // "en-GB" doesn't find "en".
  return (
    (!asked.gender || gender === asked.gender) &&
    (!asked.language || !language || language.toLowerCase().startsWith(asked.language.toLowerCase())) &&
    words.every((word) => text.includes(word))
  )
}

const shownEngine = ({ id, label, kind, summary, ready, installed, reason, model, languages }: EngineStatus) => ({
  ...{ id, label, kind, summary, ready, installed, reason, model },
  languages: languages ?? "any",
})
