import { defineConfig } from "@playwright/test";
import { launchOptions } from "./scripts/chromium.mjs";

export default defineConfig({
  testDir: "tests",
  testMatch: "**/*.test.ts",
  testIgnore: ["support/**", "faults/**"],
  outputDir: `${process.env.DIST_DIR ?? "dist"}-test-results`,
  fullyParallel: true,
  forbidOnly: true,
  timeout: 120_000,
  // A state that comes costs no more than its own time, on a slow machine too.
  expect: { timeout: 20_000 },
  // One slow moment must not refuse hours of work. The report's last lines name the tests that needed this as "flaky".
  retries: process.env.CI ? 2 : 0,
  reporter: "list",
  use: { viewport: { width: 1440, height: 900 }, locale: "ru-RU", launchOptions: launchOptions() },
});
