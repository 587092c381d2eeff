import type { EngineVoice } from "./engine"

/** As the model's file holds them: a voice's place is its number. The first letter is the language, the second who speaks. */
const ORDER = (
  "af_alloy af_aoede af_bella af_heart af_jessica af_kore af_nicole af_nova af_river af_sarah af_sky am_adam am_echo " +
  "am_eric am_fenrir am_liam am_michael am_onyx am_puck am_santa bf_alice bf_emma bf_isabella bf_lily bm_daniel " +
  "bm_fable bm_george bm_lewis ef_dora em_alex ff_siwis hf_alpha hf_beta hm_omega hm_psi if_sara im_nicola jf_alpha " +
  "jf_gongitsune jf_nezumi jf_tebukuro jm_kumo pf_dora pm_alex pm_santa zf_xiaobei zf_xiaoni zf_xiaoxiao zf_xiaoyi " +
  "zm_yunjian zm_yunxi zm_yunxia zm_yunyang em_santa"
).split(" ")

/** The download has lexicons for these alone. */
const LANGUAGES: Record<string, string> = { a: "en-US", b: "en-GB", z: "zh" }

/** The model's authors grade these highest. */
const BEST = "af_heart af_bella bf_emma am_michael am_fenrir bm_george af_nicole am_puck".split(" ")

const ids = ORDER.filter((id) => languageOf(id) && id !== "am_santa")

export const KOKORO_VOICES: readonly EngineVoice[] = [...BEST, ...ids.filter((id) => !BEST.includes(id))].map((id) => ({
  id,
  name: id.charAt(3).toUpperCase() + id.slice(4),
  gender: id[1] === "f" ? "female" : "male",
  language: languageOf(id),
}))

function languageOf(voice: string): string | undefined {
  return LANGUAGES[voice.charAt(0)]
}

export function kokoroSid(voice: string): number | undefined {
  const sid = ORDER.indexOf(voice)
  return sid >= 0 && languageOf(voice) ? sid : undefined
}

/** The files of the download that a voice reads by: how words sound, and how numbers are spelled out. */
export function kokoroLexicons(voice: string): { lexicons: string[]; fsts: string[] } {
  if (voice.startsWith("b")) return { lexicons: ["lexicon-gb-en.txt"], fsts: [] }
  if (!voice.startsWith("z")) return { lexicons: ["lexicon-us-en.txt"], fsts: [] }
  // Mandarin has English words in it.
  return { lexicons: ["lexicon-us-en.txt", "lexicon-zh.txt"], fsts: ["date-zh.fst", "phone-zh.fst", "number-zh.fst"] }
}
