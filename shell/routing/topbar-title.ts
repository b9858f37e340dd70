/*
 * Gives the page heading a short form and keeps it in step with the text. A fixed table is asked
 * first, then the cities in the state; a title found in neither has no short form. The observer
 * watches child nodes and text but not attributes, so what the sync writes does not set it off
 * again.
 */
import { KNOWN_CITIES } from "../../lib/settings";
import { sourceText } from "../kit/i18n/page-translation";
import { state } from "../state";

/** A phone's top bar has room for a few letters only; the full title stays in the page for screen readers. */

const SHORT_TITLES = new Map([
  ...KNOWN_CITIES.map(({ title, shortTitle }): [string, string] => [title.toLocaleLowerCase("ru"), shortTitle]),
  ["история изменений", "История"],
  ["центр расхождений", "Расхождения"],
]);

const LONGEST_WHOLE_TITLE = 10;

function abbreviate(title: string): string {
  // Several words give their first letters, four at most: "Усть-Каменный Брод" becomes "УКБ".
  const words = title.split(/[ -]+/).filter(Boolean);
  if (words.length > 1)
    return words
      .map((word) => word[0])
      .join("")
      .slice(0, 4);
  // The first consonant is skipped even after an opening vowel: "Озерокаменск" leaves "зркмнск",
  // which gives "О" + "ркм".
  const consonants = title.replace(/[^а-яёa-z]|[аеёиоуыэюяaeiou]/gi, "");
  return title[0] + consonants.slice(1, 4);
}

export function topbarCityShortTitle(value: unknown): string {
  const title = String(value ?? "")
    .trim()
    .replace(/\s+/g, " ");
  const known = SHORT_TITLES.get(title.toLocaleLowerCase("ru"));
  if (known) return known;
  // City titles must match in case too, whereas the table ignores case.
  if (!state.cities.some((city) => city.title?.trim() === title)) return "";
  return title.length <= LONGEST_WHOLE_TITLE ? title : abbreviate(title).toLocaleUpperCase("ru");
}

function syncTopbarCityShortTitle(): void {
  const element = document.getElementById("routeTitle");
  if (!element) return;
  const full = sourceText(element).trim();
  const short = topbarCityShortTitle(full);
  for (const [name, text] of Object.entries({ "data-mobile-title": short, title: full, "aria-label": full })) {
    if (short && short !== full) element.setAttribute(name, text);
    else element.removeAttribute(name);
  }
}

/** Whoever writes the title gets its short form without asking. */
export function watchTopbarTitle(): void {
  const element = document.getElementById("routeTitle");
  if (!element) return;
  syncTopbarCityShortTitle();
  new MutationObserver(syncTopbarCityShortTitle).observe(element, {
    childList: true,
    characterData: true,
    subtree: true,
  });
}
