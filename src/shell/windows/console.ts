import type { Protocol } from "devtools-protocol"
import type { Session } from "../browser/wire"
import type { ConsoleLine } from "../shell"

const LEVELS: Record<string, string> = {
  verbose: "debug",
  debug: "debug",
  warning: "warning",
  error: "error",
  assert: "error",
}

/** Hears what a frame prints, the errors that nothing caught, and what the browser itself has to say about it. */
export function hearConsole(frame: Session, print: (line: ConsoleLine) => void): void {
  // The browser keeps objects that it tells of, for us to look into, until we let go of them.
  const release = (...objects: (Protocol.Runtime.RemoteObject | undefined)[]) => {
    for (const object of objects) {
      if (object?.objectId) frame.tell("Runtime.releaseObject", { objectId: object.objectId })
    }
  }
  frame.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
    const place = stackTrace?.callFrames[0]
    print({ level: levelOf(type), message: args.map(textOf).join(" "), ...placeOf(place?.url, place?.lineNumber) })
    release(...args)
  })
  frame.on("Runtime.exceptionThrown", ({ exceptionDetails: { text, exception, url, lineNumber } }) => {
    print({ level: "error", message: exception ? `${text} ${textOf(exception)}` : text, ...placeOf(url, lineNumber) })
    release(exception)
  })
  frame.on("Log.entryAdded", ({ entry: { level, text, url, lineNumber, args = [] } }) => {
    print({ level: levelOf(level), message: text, ...placeOf(url, lineNumber) })
    release(...args)
  })
  frame.tell("Runtime.enable")
  frame.tell("Log.enable")
}

function levelOf(type: string): string {
  return LEVELS[type] ?? "info"
}

function textOf({ type, value, unserializableValue, description }: Protocol.Runtime.RemoteObject): string {
  return description ?? unserializableValue ?? String(type === "undefined" ? undefined : value)
}

function placeOf(script: string | undefined, lineIndex: number | undefined): Pick<ConsoleLine, "script" | "line"> {
  return script ? { script, line: (lineIndex ?? 0) + 1 } : {}
}
