import type { Page } from "@playwright/test";

/** What an observer may use although it is named or sent like a write: their own sign-in, a report, a copy on the device. */
const ALLOWED = "#passwordForm *, #loginForm *, #reportsSummaryForm *, [data-history-save], [data-export-save]";

/** The controls on screen that an observer could press and that look like writes. */
export function writesInReach(page: Page): Promise<string[]> {
  return page.evaluate((allowed) => {
    const deed = /(^|-)(save|add|create|edit|delete|remove|send|approve|reject|pay|archive|cancel|revoke|assign)$/;
    const isNamedSo = ({ name, value }: Attr) =>
      name.startsWith("data-") &&
      !/filter|search/.test(name) &&
      (deed.test(name) || (/-(action|act|decide)$/.test(name) && deed.test(value)));
    return [...document.querySelectorAll<HTMLButtonElement>("button, [role=button]")]
      .filter((button) => button.checkVisibility() && !button.disabled && !button.matches(allowed))
      .filter((button) => button.matches("form [type=submit]") || [...button.attributes].some(isNamedSo))
      .map(({ outerHTML }) => outerHTML.slice(0, 200));
  }, ALLOWED);
}
