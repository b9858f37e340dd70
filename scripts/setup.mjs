// Installs what is missing. Plain JavaScript: it runs before any package is there.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { findChromium, HEADLESS_SHELL } from "./chromium.mjs";

/**
 * It lies inside node_modules, so deleting that folder also forgets the installation.
 */
const STAMP = "node_modules/.installed-lock";

/**
 * A failure is returned as false and not thrown; the caller decides whether it matters.
 */
function run(command) {
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  return spawnSync(command, { shell: true, stdio: "inherit", env }).status === 0;
}

function stop(sentence) {
  console.error(sentence);
  process.exit(1);
}

function installPackages() {
  const lock = createHash("sha256").update(readFileSync("package-lock.json")).digest("hex");
  if (existsSync(STAMP) && readFileSync(STAMP, "utf8") === lock) return;
  if (!run("npm ci --include=dev")) stop("The npm packages could not be installed; see the messages above.");
  // Written only after success, so a failed installation is tried again next time.
  writeFileSync(STAMP, lock);
}

function installBrowser() {
  const { CHROMIUM_PATH } = process.env;
  if (CHROMIUM_PATH && !findChromium()) stop(`CHROMIUM_PATH names no program: ${CHROMIUM_PATH}`);
  // A path that was set is final. Otherwise only the headless shell ends the search: with another
  // Chromium the installation below is still tried.
  if (CHROMIUM_PATH || findChromium()?.endsWith(HEADLESS_SHELL)) return;
  const install = (name) => run(`apt-get install -y -qq ${name} >/dev/null`);
  // Needs root and a fresh package list. The full browser is the second choice, for when the shell
  // fails to install and no Chromium is present.
  if (process.getuid?.() === 0 && run("apt-get update -qq") && !install(HEADLESS_SHELL) && !findChromium())
    install("chromium");
  if (!findChromium()) stop("Install Chromium (on Debian: sudo apt-get install chromium) or set CHROMIUM_PATH to it.");
}

installPackages();
if (process.argv.includes("--browser")) installBrowser();
