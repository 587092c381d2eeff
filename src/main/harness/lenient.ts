import { isRecord } from "../../shared/is-record"

// What agent programs send is read leniently: what is missing or of another kind counts as empty.

export type Fields = Record<string, unknown>

export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

export const recordsOf = (value: unknown): Fields[] => listOf(value).filter(isRecord)

/** Text that says something. */
export const textOf = (value: unknown): string | undefined => (typeof value === "string" && value ? value : undefined)
