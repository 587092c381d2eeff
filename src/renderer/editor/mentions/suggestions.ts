import { type Accessor, createEffect, createMemo, createSignal, on, onCleanup } from "solid-js"
import { type MentionCandidate, matchCandidates, mentionAt, type TypedMention } from "../../../shared/text/mentions"
import { bridge } from "../../host/bridge"
import type { Main } from "../project/main"
import { takeEscape } from "../ui/escape"

/** A press on the list takes the focus for a moment. */
const LEAVE_MS = 120

interface SuggestionParts {
  /** Whose skills and files are meant; none offers nothing. */
  workspace: Accessor<string | undefined>
  /** The project whose own skills are meant, too. */
  project?: Accessor<string | undefined>
  field: () => HTMLTextAreaElement
  /** Hears the text with what was picked in it. */
  setText: (text: string) => void
}

/** What can be meant while somebody types "#" or "@" into a field. */
export interface Suggestions {
  options: Accessor<readonly MentionCandidate[]>
  typed: Accessor<TypedMention | undefined>
  chosen: Accessor<number>
  choose(option: number): void
  pick(option: MentionCandidate): void
  /** Looks again at what stands before the caret. */
  look(): void
  /** Answers a key while the list is open; true when it did. */
  press(event: KeyboardEvent): boolean
  /** The field has the focus, or lost it. */
  enter(): void
  leave(): void
}

export function createSuggestions(
  { workspace, project, field, setText }: SuggestionParts,
  main: Main = bridge,
): Suggestions {
  const [all, setAll] = createSignal<readonly MentionCandidate[]>([])
  const [typed, setTyped] = createSignal<TypedMention>()
  const [chosen, setChosen] = createSignal(0)
  const options = createMemo(() => {
    const mention = typed()
    return mention ? matchCandidates(all(), mention.sign, mention.query) : []
  })
  let leaving: ReturnType<typeof setTimeout> | undefined
  const close = () => void setTyped(undefined)

  async function read(id = workspace()): Promise<void> {
    const found = id ? await main.invoke("workspace:mention-candidates", id, project?.()).catch(() => []) : []
    if (id === workspace()) setAll(found)
  }
  createEffect(on(workspace, read))
  createEffect(on(options, () => setChosen(0)))
  const isOpen = createMemo(() => options().length > 0)
  // Else a dialog around the field would take it.
  createEffect(() => isOpen() && onCleanup(takeEscape(close)))
  onCleanup(() => clearTimeout(leaving))

  function pick({ insert }: MentionCandidate): void {
    const mention = typed()
    if (!mention) return
    const { value, selectionEnd } = field()
    const before = `${value.slice(0, mention.start)}${mention.sign}${insert} `
    const text = before + value.slice(selectionEnd)
    setText(text)
    close()
    queueMicrotask(() => {
      field().value = text
      field().setSelectionRange(before.length, before.length)
      field().focus()
    })
  }

  return {
    options,
    typed,
    chosen,
    choose: (option) => void setChosen(option),
    pick,
    look() {
      const { value, selectionStart, selectionEnd } = field()
      setTyped(selectionStart === selectionEnd ? mentionAt(value, selectionEnd) : undefined)
    },
    press(event) {
      const { length } = options()
      if (length === 0 || event.isComposing) return false
      // What is written in full needs no picking.
      if (event.key === "Enter" && options()[chosen()]!.insert === typed()?.query) {
        close()
        return false
      }
      const answers: Readonly<Record<string, () => void>> = {
        ArrowDown: () => setChosen((at) => (at + 1) % length),
        ArrowUp: () => setChosen((at) => (at - 1 + length) % length),
        Enter: () => pick(options()[chosen()]!),
        Tab: () => pick(options()[chosen()]!),
        Escape: close,
      }
      const answer = answers[event.key]
      if (!answer) return false
      event.preventDefault()
      event.stopPropagation()
      answer()
      return true
    },
    enter() {
      clearTimeout(leaving)
      void read()
    },
    leave() {
      leaving = setTimeout(close, LEAVE_MS)
    },
  }
}

/** The keys that a list answers, which say nothing new of where the caret is. */
export const isListKey = ({ key }: KeyboardEvent) => ["ArrowUp", "ArrowDown", "Enter", "Tab", "Escape"].includes(key)
