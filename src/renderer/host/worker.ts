import { bridge } from "./bridge"
import { answerCalls } from "./rpc"

/** The hidden window's page: it answers the main process's calls from the moment it announces itself. */
export function startWorker(): void {
  answerCalls(bridge, {})
  bridge.send("worker:ready")
}
