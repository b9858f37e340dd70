// Without its sheet the editor would be an unstyled modal that traps the page, so it is not opened then.
import { waitAtMost } from "../../../lib/async";
import { sheetUrl } from "../../../lib/net/module-files";

const RETRY_LIMIT_MS = 4000;

function isStyled(dialog: HTMLElement): boolean {
  return getComputedStyle(dialog).getPropertyValue("--tk-day-plan-css-ready").trim() === "1";
}

/** The sheet came with the script, but a stale or broken copy loads without complaint. */
async function reloadSheet(dialog: HTMLElement): Promise<void> {
  const link = document.querySelector<HTMLLinkElement>(`link[rel=stylesheet][href^="${sheetUrl("day-plan")}"]`);
  const copy = link?.cloneNode();
  if (!link || !(copy instanceof HTMLLinkElement)) return;
  const address = new URL(link.href);
  address.searchParams.set("__tk_day_plan_retry", "1");
  copy.href = address.href;
  const settled = new Promise((resolve) => {
    for (const type of ["load", "error"]) copy.addEventListener(type, resolve);
  });
  link.after(copy);
  await waitAtMost(settled, RETRY_LIMIT_MS);
  (isStyled(dialog) ? link : copy).remove();
}

/** The check reloads the sheet at most once in the page's life. */
export function createStyleCheck(dialog: HTMLElement): () => Promise<boolean> {
  let retry: Promise<void> | undefined;
  return async () => {
    if (isStyled(dialog)) return true;
    retry ??= reloadSheet(dialog);
    await retry;
    return isStyled(dialog);
  };
}
