import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

/**
 * Chromium without its window. The full browser draws its own toolbar for every test's device, which takes
 * twice the processor time of the test itself.
 */
export const HEADLESS_SHELL = "chromium-headless-shell";
const NAMES = [HEADLESS_SHELL, "chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

/** Without these the browser calls home at every start, which slows tests and fails on a closed network. */
const QUIET_FLAGS = ["--disable-background-networking", "--disable-component-update", "--disable-quic"];

function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

export function findChromium() {
  if (process.env.CHROMIUM_PATH) return [process.env.CHROMIUM_PATH].find(isExecutable);
  const folders = (process.env.PATH ?? "").split(delimiter);
  return NAMES.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable);
}

export function launchOptions() {
  // Tests open the app under its deployment's host names, and ask no host outside this machine.
  const hosts = "MAP *.example 127.0.0.1, MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1, EXCLUDE [::1]";
  return { executablePath: findChromium(), args: [...QUIET_FLAGS, `--host-resolver-rules=${hosts}`] };
}
