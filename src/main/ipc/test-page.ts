import type { UntypedBridge, WindowBridge } from "../../preload/bridge"
import { answerCalls } from "../../renderer/host/rpc"

// Stands in for the app's page in tests: it calls what a test asks for, and keeps what it hears.

/** A test may call anything. */
declare const pelmor: UntypedBridge
const heard: unknown[][] = []
const EVENTS = [
  "project:changed",
  "project:list-changed",
  "project:assets-changed",
  "workspace:changed",
  "jobs:update",
] as const
for (const event of EVENTS) pelmor.on(event, (...values: unknown[]) => heard.push([event, ...values]))

answerCalls(pelmor as WindowBridge, {
  invoke: ([channel, ...values]: [string, ...unknown[]]) => pelmor.invoke(channel, ...values),
  heard: () => heard.splice(0),
  load: async (address: string) => (await fetch(pelmorAddress(address))).status,
})
pelmor.send("worker:ready")
