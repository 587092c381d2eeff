/*
 * Turns the raw error text of an agent program into a title, a hint and the actions to offer. The
 * text is lowercased and held against an ordered list of rules; the first rule with a matching
 * pattern builds the explanation from the failed agent's id, label and hasModels. Text that fits
 * no rule gets a general explanation with a retry, so there is an answer for whatever a program
 * prints.
 */
import type { HarnessId } from "../../../../shared/chat/transcript"

/** What the person can do about a failed turn at once. */
export type ErrorAction = "retry" | "continue" | "recheck" | "new-chat"

/**
 * The wording is ready to show; actions holds only names, which the caller has to carry out.
 */
export interface Explained {
  title: string
  hint: string
  /** The first one is the likeliest to help. */
  actions: readonly ErrorAction[]
}

/**
 * The part of an agent that the explanations depend on: id picks the sign-in command, label goes
 * into the sentences, and hasModels decides where the person is sent to change the model.
 */
interface FailedAgent {
  id: HarnessId
  label: string
  /** The composer offers its models. */
  hasModels: boolean
}

/**
 * Keyed by harness id. An id without an entry is fine: the rule then falls back to a general
 * sentence about signing in.
 */
const SIGN_IN: Readonly<Record<string, string>> = {
  claude: "Run `claude auth login` in a terminal, then try again.",
  opencode: "Run `opencode auth login` in a terminal, then try again.",
  codex: "Run `codex login` in a terminal, then try again.",
  cursor: "Run `cursor-agent login` in a terminal, then try again.",
  gemini: "Run `gemini` in a terminal and sign in, then try again.",
}

/**
 * The patterns here and in the rules have to be lowercase, since they are tested on lowercased
 * text. The limited gap keeps "model" and the complaint close together, within 80 characters on
 * one line.
 */
const MODEL_UNAVAILABLE = [
  /model.{0,80}(not supported|not found|does not exist|not available|not have access)/,
  /(unknown|invalid|unsupported) model/,
  /model_?not_?found/,
  /issue with the selected model/,
]
/**
 * The word boundaries keep 401 from matching inside a longer number such as 14010.
 */
const SIGNED_OUT = /\b401\b|unauthori[sz]ed|api key|authentication|\/login|not logged in|sign in|failed to authenticate/
/**
 * "Prompt is too long" fits through the first half: "prompt", a gap of at most 20 characters, then
 * "too long".
 */
const TOO_LONG = /(prompt|context|conversation|input).{0,20}(too long|too large|exceed)|maximum context|context window/

/**
 * One matching pattern is enough for a rule to apply.
 */
type Rule = readonly [words: readonly RegExp[], explain: (agent: FailedAgent) => Explained]

/** The first that fits tells. Models come before signing in: such messages often name the key or the account, too. */
const RULES: readonly Rule[] = [
  [
    MODEL_UNAVAILABLE,
    ({ label, hasModels }) => ({
      title: "That model is not available",
      hint: hasModels
        ? `Pick another model in the model menu below, or Default model to let ${label} choose, then try again.`
        : `Change the model in ${label}'s own settings, then try again.`,
      actions: ["retry"],
    }),
  ],
  [
    [SIGNED_OUT],
    ({ id, label }) => ({
      title: `${label} is signed out`,
      hint: SIGN_IN[id] ?? "Sign in to it in a terminal, then try again.",
      actions: ["recheck", "retry"],
    }),
  ],
  [
    [/\b429\b|rate.?limit|usage limit|quota/],
    () => ({
      title: "Usage limit reached",
      hint: "Wait a little, or pick another model or agent below, then try again.",
      actions: ["retry"],
    }),
  ],
  [
    [/\b(529|503)\b|overloaded|service (is )?(busy|unavailable)/],
    () => ({
      title: "The service is busy",
      hint: "This is on the provider's side. Try again in a moment.",
      actions: ["retry"],
    }),
  ],
  [
    [TOO_LONG],
    () => ({
      title: "The conversation is too long",
      hint: "Try again: the agent starts a fresh session that gets this chat written out. Or start a new chat; the agent can still look this one up with chat_search.",
      actions: ["retry", "new-chat"],
    }),
  ],
  [
    [/econnrefused|enotfound|etimedout|econnreset|network|fetch failed|socket hang up|offline/],
    () => ({
      title: "Connection lost",
      hint: "Check the internet connection, then try again.",
      actions: ["retry"],
    }),
  ],
  [
    [/not installed|not on your path|enoent/],
    ({ label }) => ({
      title: `${label} could not start`,
      hint: "Install it, or pick another agent below, then re-check.",
      actions: ["recheck"],
    }),
  ],
  [
    [/too old for pelmor/],
    ({ label }) => ({
      title: `${label} is too old`,
      hint: "Update it, or pick another agent below, then re-check.",
      actions: ["recheck", "retry"],
    }),
  ],
  [
    [/max.?turns/],
    () => ({
      title: "The agent ran out of steps",
      hint: "Continue to let it carry on from where it stopped.",
      actions: ["continue"],
    }),
  ],
]

/** What an agent program's own words mean, and what to do next. */
export function explainError(text: string, agent: FailedAgent): Explained {
  const said = text.toLowerCase()
  // The order of the rules decides: "Invalid model, check your API key" fits both the model rule
  // and the signed-out rule, and is told as a model problem. A new broad pattern placed early
  // would hide the rules after it.
  const rule = RULES.find(([words]) => words.some((pattern) => pattern.test(said)))
  if (rule) return rule[1](agent)
  return {
    title: "The agent stopped with an error",
    hint: "Try again. If it keeps failing, try another model or agent.",
    actions: ["retry"],
  }
}
