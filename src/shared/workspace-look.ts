// What people tell a workspace by.

export const WORKSPACE_NAME_MAX = 60

/** Whether a character, as people see one, is an emoji: a family, a flag, a keycap. */
export const isEmoji = (grapheme: string) => /\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20E3/u.test(grapheme)
