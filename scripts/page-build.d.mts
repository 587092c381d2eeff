/*
 * Types the bundling options as esbuild's own, for TypeScript callers.
 */
import type { BuildOptions } from "esbuild"

export const page: BuildOptions
