import base from "../../playwright.config";

// The workers take it over.
process.env.SEED ??= String(Date.now() % 10_000);

export default {
  ...base,
  testDir: ".",
  testIgnore: [],
  testMatch: "day.ts",
  outputDir: "../../dist-test-results",
  retries: 0,
  // The browser of the tests has a 12-hour clock in every language, and the page must know.
  use: { ...base.use, locale: "en-US", actionTimeout: 15_000 },
};
