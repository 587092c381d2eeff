// The crash-report service's own client. Whoever turned reports off never loads this file.

import { arch, cpus, release, totalmem, type } from "node:os"
import {
  captureFeedback,
  createStackParser,
  createTransport,
  dedupeIntegration,
  type Event,
  eventFiltersIntegration,
  functionToStringIntegration,
  linkedErrorsIntegration,
  Scope,
} from "@sentry/core"
import { nodeStackLineParser, ServerRuntimeClient } from "@sentry/core/server"

export type { Event }

export interface Attachment {
  filename: string
  data: string
  contentType?: string
}

interface ClientOptions {
  /** Where events go; it only lets a client send them. */
  address: string
  version: string
  environment: "production" | "development"
  /** Has the last word on every event; without an answer it isn't sent. */
  pass(event: Event): Promise<{ event: Event; attachments: Attachment[] } | undefined>
}

export class CrashClient {
  readonly #client: ServerRuntimeClient
  readonly #scope = new Scope()
  #catches = false

  constructor({ address, version, environment, pass }: ClientOptions) {
    this.#client = new ServerRuntimeClient({
      dsn: address,
      release: `pelmor@${version}`,
      environment,
      platform: "node",
      runtime: { name: "node", version: process.version },
      integrations: [],
      stackParser: createStackParser(nodeStackLineParser()),
      dataCollection: { userInfo: false, stackFrameVariables: false },
      sendClientReports: false,
      transport: (options) =>
        createTransport(options, async ({ body }) => {
          const answer = await fetch(options.url, { method: "POST", headers: options.headers, body: body as BodyInit })
          await answer.body?.cancel()
          const [limits, retry] = ["x-sentry-rate-limits", "retry-after"].map((name) => answer.headers.get(name))
          return { statusCode: answer.status, headers: { "x-sentry-rate-limits": limits!, "retry-after": retry! } }
        }),
    })
    this.#client.addEventProcessor(async (event, hint) => {
      const passed = await pass(event)
      if (!passed) return null
      hint.attachments = [...(hint.attachments ?? []), ...passed.attachments]
      return passed.event
    })
    this.#client.init()
    this.#scope.setClient(this.#client)
    this.#scope.setContext("os", { name: type(), version: release() })
    const [processor, ...others] = cpus()
    this.#scope.setContext("device", {
      arch: arch(),
      cpu_description: processor?.model,
      processor_count: others.length + 1,
      memory_size: totalmem(),
    })
  }

  /** While it is off it sends nothing at all. */
  turn(isOn: boolean): void {
    this.#client.getOptions().enabled = isOn
  }

  /** From now on hears of every failure that nobody handled. */
  catchCrashes(): void {
    if (this.#catches) return
    this.#catches = true
    for (const integration of [
      eventFiltersIntegration(),
      functionToStringIntegration(),
      linkedErrorsIntegration(),
      dedupeIntegration(),
    ]) {
      this.#client.addIntegration(integration)
    }
    for (const event of ["uncaughtException", "unhandledRejection"] as const) {
      process.on(event, (error) => this.capture(error as Error, "main"))
    }
  }

  /** `source` names the process that failed. */
  capture(error: Error, source: string): void {
    const scope = this.#scope.clone()
    scope.setTag("process", source)
    this.#client.captureException(error, undefined, scope)
  }

  /** Sends what a person wrote. Gives its id, or nothing when it hasn't arrived in time. */
  async sendFeedback(message: string, attachment: Attachment, withinMs: number): Promise<string | undefined> {
    const feedback = { message, source: "report-a-problem" }
    const id = captureFeedback(feedback, { attachments: [attachment] }, this.#scope)
    return new Promise((resolve) => {
      const finish = (hasArrived: boolean) => {
        clearTimeout(limit)
        stop()
        resolve(hasArrived ? id : undefined)
      }
      const limit = setTimeout(finish, withinMs, false)
      const stop = this.#client.on("afterSendEvent", ({ event_id }, { statusCode = 0 }) => {
        if (event_id === id) finish(statusCode >= 200 && statusCode < 300)
      })
    })
  }
}
