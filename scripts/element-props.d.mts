/**
 * Maps each composition element's name to its props' accepted values, left untyped.
 */
export const ELEMENT_PROPS: Record<string, unknown>
