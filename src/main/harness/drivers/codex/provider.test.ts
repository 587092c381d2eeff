import { expect, test } from "vitest"
import { providerSettings } from "./provider"

test("a service of the person's own is named without its keys", () => {
  const mine = {
    name: "Mine",
    base_url: "https://x/v1",
    experimental_bearer_token: "secret",
    http_headers: { a: "hush" },
  }
  const { settings, env } = providerSettings({
    ...{ model: "m", model_provider: "mine", model_providers: { mine: { ...mine, aws: null }, other: {} } },
  })
  expect(settings).toEqual([
    'model="m"',
    'model_provider="mine"',
    'model_providers={"mine"={"name"="Mine", "base_url"="https://x/v1", "env_key"="PELMOR_CODEX_PROVIDER_KEY", "env_http_headers"={"a"="PELMOR_CODEX_PROVIDER_KEY_0"}}}',
  ])
  expect(Object.values(env)).toEqual(["secret", "hush"])
  expect(providerSettings({ model: "m", model_provider: "openai", model_providers: {} }).settings).toEqual([])
})
