import type { Session } from "../browser/wire"
import type { ConsoleLine } from "../shell"
import { appManners } from "./app-manners"
import { hearConsole } from "./console"

export interface FrameWatch {
  /** Decides about a document before its request leaves. */
  allows(address: string, isMainFrame: boolean, isRedirect: boolean): boolean
  print(line: ConsoleLine): void
}

/**
 * Watches a page's frame and all frames within it, also those that run in processes of their own. Settles once the frame
 * has heard of all that it was told.
 */
export async function watchFrames(frame: Session, mainFrame: string, watch: FrameWatch): Promise<void> {
  frame.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
    const inner = frame.attached(sessionId)
    // Workers and worklets need no watch, but the browser holds them up as it does frames, also where it tells us of none.
    if (targetInfo.type === "iframe") watchFrames(inner, mainFrame, watch).catch(() => {})
    else inner.tell("Runtime.runIfWaitingForDebugger")
  })
  frame.on("Fetch.requestPaused", ({ requestId, request, frameId, redirectedRequestId }) => {
    if (watch.allows(request.url, frameId === mainFrame, redirectedRequestId !== undefined)) {
      frame.tell("Fetch.continueRequest", { requestId })
    } else {
      // The one failure that leaves the page as it is; any other puts an error page in its place.
      frame.tell("Fetch.failRequest", { requestId, errorReason: "Aborted" })
    }
  })
  hearConsole(frame, watch.print)
  frame.tell("Page.enable")
  frame.tell("Fetch.enable", { patterns: [{ resourceType: "Document" }] })
  frame.tell("Target.setAutoAttach", {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: "iframe" }, { type: "worker" }, { type: "worklet" }, { exclude: true }],
  })
  frame.tell("Page.addScriptToEvaluateOnNewDocument", { source: `(${appManners})()` })
  await frame.ask("Runtime.runIfWaitingForDebugger")
}
