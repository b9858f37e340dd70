import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import type { Reporter } from "vitest/node";
import { testPage } from "./scripts/build/test-page.ts";
import { launchOptions } from "./scripts/chromium.mjs";

/** A second try hides what the first one died of, and it seldom comes back when somebody looks for it. */
const firstTries: Reporter = {
  onTestCaseResult(test) {
    if (!test.diagnostic()?.flaky) return;
    for (const { stack, message } of test.result().errors ?? [])
      console.log(`retry of «${test.fullName}»: ${stack ?? message}`);
  },
};

export default defineConfig({
  test: {
    reporters: ["default", firstTries],
    projects: [
      {
        cacheDir: process.env.VITE_CACHE_DIR,
        define: { __ICON_SHAPES__: JSON.stringify("{}") },
        // Named up front: a package discovered during the run makes the browser reload in the middle of a test.
        optimizeDeps: {
          include: [
            "hono",
            "hono/body-limit",
            "hono/cookie",
            "hono/utils/cookie",
            "@noble/hashes/sha2",
            "content-disposition",
            "file-type",
            "fflate",
            "csv-stringify/browser/esm/sync",
            "exceljs",
            "@cantoo/pdf-lib",
            "@cantoo/fontkit",
            "docx",
          ],
          noDiscovery: true,
        },
        test: {
          name: "browser",
          include: ["{app,lib,modules,page,shell,tests/{faults,support}}/**/*.test.ts"],
          setupFiles: ["tests/support/empty-storage.ts", "tests/support/patience.ts"],
          // A test of a mounted screen is as open to one slow moment as a whole-app test.
          retry: process.env.CI ? 2 : 0,
          testTimeout: 60_000,
          restoreMocks: true,
          unstubGlobals: true,
          expect: { poll: { timeout: 20_000 } },
          browser: {
            enabled: true,
            headless: true,
            commands: { testPage },
            screenshotFailures: false,
            viewport: { width: 1440, height: 900 },
            provider: playwright({ launchOptions: launchOptions() }),
            instances: [{ browser: "chromium" }],
          },
        },
      },
      // Hashing passwords and reading every source take seconds while the browser tests fill the machine.
      {
        test: {
          name: "node",
          include: ["{scripts,server}/**/*.test.ts"],
          setupFiles: ["tests/support/patience.ts"],
          testTimeout: 60_000,
        },
      },
    ],
  },
});
