/*
 * Serves `unbzip` from a thread of its own; callers type it by `UnbzipWork`.
 */
import { serve } from "../processes/serve"
import { unbzip } from "./unbzip"

const work = { unbzip }

export type UnbzipWork = typeof work

serve(work)
