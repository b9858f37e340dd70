// What a person reads off Home, and does to it.
export const DASHBOARD_READ = { method: "GET", path: "/api/dashboard" };
export const MY_DAY_READ = { method: "GET", path: "/api/my-day" };

export function findAll(selector: string): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(selector)];
}

export function find(selector: string): HTMLElement {
  const [found] = findAll(selector);
  if (!found) throw new Error(`nothing matches ${selector}`);
  return found;
}

export function textOf(selector: string): string {
  // biome-ignore lint/performance/useDomNodeTextContent: the words as they are laid out, with a gap between boxes
  return find(selector).innerText.replace(/\s+/g, " ").trim();
}

/** As `textOf` reads a sum. */
export function written(amount: number, sign = "₽"): string {
  return `${amount.toLocaleString("ru-RU").replace(/\s/g, " ")} ${sign}`;
}

export function pickDate(date: string): void {
  Object.assign(find("#homeDate"), { value: date }).dispatchEvent(new Event("change", { bubbles: true }));
}
