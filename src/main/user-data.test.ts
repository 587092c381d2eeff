/*
 * Checks both outcomes of the folder lookup through a stubbed environment variable, which is put
 * back after each test so that no other sees it.
 */
import { afterEach, expect, test, vi } from "vitest"
import { defaultUserDataDir, userDataDir } from "./user-data"

afterEach(() => {
  vi.unstubAllEnvs()
})

test("the profile folder is the one asked for, else the system's place for settings", () => {
  vi.stubEnv("PELMOR_USER_DATA", "")
  expect(userDataDir()).toBe(defaultUserDataDir())
  expect(userDataDir()).toMatch(/Pelmor$/)
  vi.stubEnv("PELMOR_USER_DATA", "/elsewhere")
  expect(userDataDir()).toBe("/elsewhere")
})
