import { expect, test } from "vitest"
import { isAuthFailure, isResumeFailure } from "./agent-failures"

test.each([
  ["HTTP 401", true, false],
  ["invalid_api_key", true, false],
  ["Please run /login", true, false],
  ["1401 frames", false, false],
  ["No conversation found with session ID: x", false, true],
  ["thread x not found", false, true],
  ["rate limited", false, false],
])("%s: sign in %s, lost session %s", (text, auth, resume) => {
  expect([isAuthFailure(text), isResumeFailure(text)]).toEqual([auth, resume])
})
