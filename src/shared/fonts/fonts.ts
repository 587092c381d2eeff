/**
 * Describes a font family by its weights, styles and sources.
 */
export type FontVariant = { weight: number; style: "normal" | "italic"; source: "app" | "system" }

export type FontFamily = { family: string; variants: FontVariant[] }
