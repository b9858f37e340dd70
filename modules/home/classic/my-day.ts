// My Day, the personal head of the classic Home.
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { paint } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { asRecord, asText } from "../../../lib/parse";
import { animateCountUp } from "../../../lib/screen/motion/motion";
import { dayKindOf } from "../board/view";
import type { Home, Part } from "../context";
import { cockpitHtml } from "./cockpit";
import { myDayCardsHtml } from "./my-day-cards";
import { money } from "./rows";

/** By the device's hour: it greets the person, wherever the city is. */
function myDayGreeting(): string {
  // Hours 0–4 are night, 5–11 morning, 12–17 day and 18–23 evening, so 17:59 still gets "Добрый
  // день" and 18:00 gets "Добрый вечер".
  const hour = new Date().getHours();
  if (hour < 5) return "Доброй ночи";
  if (hour < 12) return "Доброе утро";
  return hour < 18 ? "Добрый день" : "Добрый вечер";
}

/**
 * Works on the spans that `countedHtml` writes: their data attributes carry the target, the
 * currency and the duration as strings, hence the `Number` calls below. The markup has to be in
 * `root` before this runs.
 */
function countUp(root: HTMLElement): void {
  for (const figure of root.querySelectorAll<HTMLElement>("[data-count]")) {
    const { count, currency, duration } = figure.dataset;
    // An empty currency marks a plain count, which is printed without money formatting.
    const format = (value: number) => (currency ? money(value, currency) : String(value));
    animateCountUp(figure, Number(count), gamifReduceMotion(), { format, dur: Number(duration) });
  }
}

export function createMyDay({ host, myDay: read, date }: Home): Part {
  const { myDayHero, myDayHead, myDayEyebrow, myDayTitle, myDaySync, myDayBody } = findElements({
    myDayHero: "element",
    myDayHead: "element",
    myDayEyebrow: "element",
    myDayTitle: "element",
    myDaySync: "element",
    myDayBody: "element",
  });
  /** The view and date whose figures have run up: they do so once, not at every reload. */
  let myDayCountUpDone = "";

  // The order decides: a running "load" hides the saved-data notice, and that notice hides the
  // number of alerts. Zero alerts and no reply both end in the calm text, which has no tone.
  function badge(): { text: string; tone?: string } {
    const { loading, savedAt } = read.status;
    if (loading === "load") return { text: "Загрузка…", tone: "loading" };
    if (savedAt !== undefined) return { text: "Офлайн · сохранённые данные", tone: "warn" };
    const count = read.data?.alerts.length;
    return count ? { text: `Требует внимания: ${count}`, tone: "warn" } : { text: "Всё спокойно" };
  }

  // Kept apart from `renderMyDay` because it also serves as `figuresChanged`: the badge can follow
  // new data while the figures in the body stay as they were painted.
  function paintBadge(): void {
    const { text, tone } = badge();
    patch(myDaySync, html`${text}`);
    // Both classes are set on each call, so the tone of the previous badge goes away; with no tone
    // both are removed.
    for (const name of ["loading", "warn"]) myDaySync.classList.toggle(name, name === tone);
  }

  function renderMyDay(): void {
    const {
      data: reply,
      status: { failure },
    } = read;
    // A failure of mode "load" hides the block even when a reply is held. Without a reply the old
    // content stays in place, hidden.
    myDayHero.toggleAttribute("hidden", !reply || failure?.mode === "load");
    if (!reply) return;
    const isHead = ["head_admin", "admin"].includes(reply.view);
    // Only the first word of the name is used. A blank profile gives an empty string, and the
    // title then drops the comma along with the name.
    const { first_name, full_name } = asRecord(host.state.profile);
    const [name] = asText(first_name || full_name)
      .trim()
      .split(/\s+/);
    myDayHero.classList.toggle("is-head", isHead);
    myDayHead.toggleAttribute("hidden", isHead);
    patch(myDayEyebrow, html`${reply.view === "regional" ? "Мой день · мои города" : "Мой день"}`);
    patch(myDayTitle, html`<span>${myDayGreeting()}</span>${name && html`, ${typed(name)}`}`);
    paintBadge();
    // Painted anew and not patched: a figure that is still running up would end on its old sum.
    const isOver = dayKindOf(date(), host.city) === "other";
    paint(myDayBody, isHead ? cockpitHtml(reply, isOver) : myDayCardsHtml(reply, isOver));
    const shown = `${reply.view}|${reply.date}`;
    // `countedHtml` has already printed the final sums, so skipping the run-up still leaves
    // correct figures. A change of view or of date makes a new key and lets them run once more.
    if (shown !== myDayCountUpDone) countUp(myDayBody);
    myDayCountUpDone = shown;
  }

  return { presentation: "classic", paint: renderMyDay, figuresChanged: paintBadge };
}
