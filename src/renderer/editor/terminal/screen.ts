import "@xterm/xterm/css/xterm.css"
import { bridge } from "../../host/bridge"
import { IS_MAC } from "../commands/keys/labels"
import { ask } from "../ui/dialog/ask"

/** Drawn in one go. The film that plays beside it has the time between one piece and the next. */
const PIECE_CHARS = 2 ** 14

const COLORS = {
  background: "#181818",
  foreground: "#cccccc",
  cursor: "#aeafad",
  selectionBackground: "#264f78",
  ...{ black: "#000000", red: "#cd3131", green: "#0dbc79", yellow: "#e5e510" },
  ...{ blue: "#2472c8", magenta: "#bc3fbc", cyan: "#11a8cd", white: "#e5e5e5" },
  ...{ brightBlack: "#666666", brightRed: "#f14c4c", brightGreen: "#23d18b", brightYellow: "#f5f543" },
  ...{ brightBlue: "#3b8eea", brightMagenta: "#d670d6", brightCyan: "#29b8db", brightWhite: "#e5e5e5" },
}

export type TerminalScreen = Awaited<ReturnType<typeof createScreen>>

/** Draws what a shell prints into an element, and hears what is typed there. */
export async function createScreen(place: HTMLElement, hear: (typed: string) => void) {
  // Most films are cut without a terminal.
  const [{ Terminal }, { FitAddon }] = await Promise.all([import("@xterm/xterm"), import("@xterm/addon-fit")])
  const emulator = new Terminal({
    theme: COLORS,
    fontFamily: getComputedStyle(document.documentElement).getPropertyValue("--mono") || "Menlo, monospace",
    fontSize: 12,
    lineHeight: 1.2,
    cursorBlink: true,
    scrollback: 5000,
    linkHandler: { activate: (_event, address) => void openLink(address) },
  })
  const fitting = new FitAddon()
  emulator.loadAddon(fitting)
  emulator.open(place)
  emulator.onData(hear)
  emulator.attachCustomKeyEventHandler((event) => !copies(event))

  /** Ctrl+C ends what runs, so it can't copy. */
  function copies(event: KeyboardEvent): boolean {
    if (IS_MAC || event.code !== "KeyC" || !event.ctrlKey || !event.shiftKey || event.altKey) return false
    event.preventDefault()
    if (event.type === "keydown" && emulator.hasSelection()) {
      void navigator.clipboard.writeText(emulator.getSelection()).catch(() => {})
    }
    return true
  }

  let drawing = Promise.resolve()
  let sheet = 0

  async function drawPieces(text: string, on: number): Promise<void> {
    for (let at = 0; at < text.length && on === sheet; at += PIECE_CHARS) {
      await new Promise<void>((done) => emulator.write(text.slice(at, at + PIECE_CHARS), done))
    }
  }

  return {
    size: () => ({ cols: emulator.cols, rows: emulator.rows }),
    resize: (cols: number, rows: number) => emulator.resize(cols, rows),
    /** Takes the size of its element. */
    fit: () => fitting.fit(),
    focus: () => emulator.focus(),
    /** As the person would. */
    type: (text: string) => emulator.input(text),
    /** Ends once the text is drawn, behind all that came before. */
    draw(text: string): Promise<void> {
      const on = sheet
      drawing = drawing.then(() => drawPieces(text, on))
      return drawing
    },
    /** Begins anew; what was still to be drawn is left out. */
    reset(): void {
      sheet++
      // As text, which is behind the piece that is being drawn.
      emulator.write("\x1bc")
    },
    dispose: () => emulator.dispose(),
  }
}

/** A program can hide any address behind its words. */
async function openLink(address: string): Promise<void> {
  if (!/^https?:/i.test(address)) return
  if (await ask({ title: "Open this page in your browser?", body: address, confirm: "Open", confirmDefault: true })) {
    void bridge.invoke("app:open-external", address).catch(() => {})
  }
}
