import { serve } from "../../processes/serve"
import type { Tell } from "../../processes/work"
import { type MixOrder, meterMix } from "./meter-mix"

/** What can still be stopped. */
const listening = new Map<string, AbortController>()

const work = {
  async meter({ id, ...order }: MixOrder & { id: string }, tell: Tell) {
    const stop = new AbortController()
    listening.set(id, stop)
    try {
      return await meterMix(order, stop.signal, (done) => tell({ stage: "listening", done }))
    } finally {
      listening.delete(id)
    }
  },
  stop: (id: string) => listening.get(id)?.abort(),
}

export type ListenWork = typeof work

serve(work)
