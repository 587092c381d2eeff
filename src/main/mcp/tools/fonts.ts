/*
 * Lists font families that pass the caller's filters. The worker supplies all faces, and the
 * filtering, counting and cutting happen here, so a narrower filter does not make the worker's
 * part smaller.
 */
import { z } from "zod"
import { tool } from "../../calls/tool"
import type { Worker } from "../../windows/worker"

export const fonts = (worker: Worker) =>
  tool({
    name: "fonts",
    title: "Find fonts",
    description:
      "Lists the font families of this machine, with weights and styles, to choose a fontFamily from. Those with source app come with Pelmor and look the same everywhere.",
    example: { family: "mont", weights: [400, 700] },
    input: {
      family: z.string().optional().describe('Part of the family\'s name, whatever its case: "mont".'),
      query: z.string().optional().describe("Another name for family."),
      weights: z
        .array(z.union([z.number(), z.string().regex(/^\d+$/)]))
        .optional()
        .describe("Only families that have all of these weights: [400, 700]."),
      style: z.enum(["normal", "italic"]).optional().describe("Only families that have this style."),
      limit: z.number().int().min(1).optional().describe("How many families at most. Defaults to 50."),
    },
    readOnly: true,
    async run({ family, query, weights = [], style, limit = 50 }, { signal }) {
      const all = await worker.ask("font-faces", undefined, signal)
      // An empty name is part of every family's name, so a call with neither family nor query
      // leaves the name filter open. If both are given, family wins.
      const name = (family ?? query ?? "").toLowerCase()
      // A weight may come as a number or as digits, so "700" is turned into 700 before the
      // comparison. Different variants may satisfy the style and each weight; no weights at all
      // pass every family.
      const matching = all.filter(
        ({ family, variants }) =>
          family.toLowerCase().includes(name) &&
          (!style || variants.some((variant) => variant.style === style)) &&
          weights.every((weight) => variants.some((variant) => variant.weight === Number(weight))),
      )
      // The total is counted before the cut: 80 matches with the default limit give 50 families
      // and a total of 80.
      return { families: matching.slice(0, limit), total: matching.length }
    },
  })
