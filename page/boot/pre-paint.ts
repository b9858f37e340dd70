// Runs before the first paint, so that the page never flashes in the wrong theme.
import { asRecord } from "../../lib/parse";

function oneOf(value: unknown, choices: readonly string[]): string | undefined {
  return choices.find((choice) => choice === value);
}

// With its files on the device the page is there within a second. A splash before it would only flicker, and cost time.
if (navigator.serviceWorker?.controller) document.documentElement.setAttribute("data-has-files", "");

try {
  const prefs = asRecord(JSON.parse(localStorage.getItem("tk:prefs") ?? "{}"));
  const language = oneOf(prefs.language, ["en", "be", "kk"]) ?? "ru";
  const attributes = {
    "data-theme": oneOf(prefs.theme, ["light"]) ?? "dark",
    "data-mono-theme": oneOf(prefs.monoTheme, ["dark", "light"]),
    "data-language": language,
    "data-ui-scale": oneOf(prefs.fontScale, ["small", "large"]) ?? "standard",
    "data-ui-contrast": oneOf(prefs.contrast, ["high"]) ?? "normal",
    "data-nav-density": oneOf(prefs.navDensity, ["compact"]) ?? "comfortable",
    lang: language,
  };
  for (const [name, value] of Object.entries(attributes)) {
    if (value) document.documentElement.setAttribute(name, value);
  }
  if (prefs.theme === "light") document.querySelector('meta[name="theme-color"]')?.setAttribute("content", "#f4f5f7");
} catch {
  // Unreadable preferences leave the markup's defaults.
}
