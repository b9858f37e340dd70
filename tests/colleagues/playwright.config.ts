import base from "../../playwright.config";

export default {
  ...base,
  testDir: ".",
  testIgnore: [],
  testMatch: "day.ts",
  outputDir: "../../dist-test-results",
  retries: 0,
  use: { ...base.use, actionTimeout: 15_000 },
};
