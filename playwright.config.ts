import { defineConfig } from "@playwright/test";
import { launchOptions } from "./scripts/chromium.mjs";

export default defineConfig({
  testDir: "tests",
  testMatch: "**/*.test.ts",
  testIgnore: ["support/**", "faults/**"],
  outputDir: `${process.env.DIST_DIR ?? "dist"}-test-results`,
  fullyParallel: true,
  forbidOnly: true,
  timeout: 90_000,
  expect: { timeout: 10_000 },
  // One slow moment must not refuse hours of work. The report's last lines name the tests that needed this as "flaky".
  retries: process.env.CI ? 2 : 0,
  reporter: "list",
  use: { viewport: { width: 1440, height: 900 }, locale: "ru-RU", launchOptions: launchOptions() },
});
