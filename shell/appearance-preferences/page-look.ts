import { nextPaint } from "../../lib/dom/first-frame";
import { icon } from "../../lib/dom/icon";
import { paint, paintAttribute } from "../../lib/dom/paint";
import { ROUTES } from "../routing/routes";
import { chosen, exitsAreGrouped, loadPrefs } from "./record";

const BROWSER_COLOURS = {
  theme: { dark: "#0b0d0f", light: "#f4f5f7" },
  monoTheme: { dark: "#0c0c0c", light: "#fafafa" },
};

/** The field that decides between dark and light on the open screen, and what it says. */
export function themeInForce(): { field: "theme" | "monoTheme"; shade: "dark" | "light" } {
  const monochrome = chosen("monoTheme") !== "classic";
  const field = monochrome && ROUTES[document.body.dataset.monoRoute ?? ""]?.isMonochrome ? "monoTheme" : "theme";
  return { field, shade: chosen(field) === "light" ? "light" : "dark" };
}

/**
 * A contrast theme of the system has a ground of its own, whatever was chosen here. Charts and pictures, which keep their
 * colours, would be lost on the other one.
 */
function systemGround(): "dark" | "light" | undefined {
  if (!matchMedia("(forced-colors: active)").matches) return undefined;
  return matchMedia("(prefers-color-scheme: light)").matches ? "light" : "dark";
}

function applyMonochrome(): void {
  const { dataset } = document.documentElement;
  if (chosen("monoTheme") === "classic") delete dataset.monoTheme;
  else dataset.monoTheme = systemGround() ?? chosen("monoTheme");
}

export function applyTheme(toggle: HTMLElement | undefined): void {
  const { field, shade } = themeInForce();
  applyMonochrome();
  document.documentElement.dataset.theme = systemGround() ?? chosen("theme");
  const colour = document.querySelector('meta[name="theme-color"]');
  // Written anew, the browser computes the page's colours again.
  if (colour) paintAttribute(colour, "content", BROWSER_COLOURS[field][shade]);
  // The button shows and names what a click leads to.
  paint(toggle, shade === "light" ? icon("moon") : icon("sun"));
  toggle?.setAttribute("aria-label", shade === "light" ? "Тёмная тема" : "Светлая тема");
}

/** Paper is white: the figures of a dark theme would hardly be seen on it. */
export function applyPaperTheme(): void {
  const { dataset } = document.documentElement;
  dataset.theme = "light";
  if (dataset.monoTheme) dataset.monoTheme = "light";
}

export function applyDensityPref(): void {
  Object.assign(document.documentElement.dataset, {
    density: chosen("density"),
    uiScale: chosen("fontScale"),
    uiContrast: chosen("contrast"),
    navDensity: chosen("navDensity"),
  });
}

/** Screens that were left keep their styles, which are those of the former look. */
export async function restyleLeftScreens(): Promise<void> {
  const { dataset } = document.documentElement;
  dataset.lookChanges = "";
  await nextPaint();
  delete dataset.lookChanges;
}

export function applyLessMotionPref(): void {
  document.documentElement.classList.toggle("less-motion", loadPrefs().lessMotion === true);
}

export function announceGrouping(): void {
  const detail = { enabled: exitsAreGrouped() };
  document.dispatchEvent(new CustomEvent("tarkel-workday-grouping-change", { bubbles: true, detail }));
}
