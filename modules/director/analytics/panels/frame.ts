// What the panels share: the head with its help, and how a change is written.
import type { Html } from "../../../../contracts/html";
import { html } from "../../../../lib/dom/html";
import { classes } from "../../../../lib/dom/marks";
import { changePct } from "../../../../lib/domain/compared";
import { formatNumber } from "../../../../lib/domain/money";
import { hintIcon } from "../../../../lib/screen/hint-icon";
import { type Panel, panelHtml } from "../../../../lib/screen/look/panels";

export const NO_TAKINGS = "За месяц ещё нет сборов";
export const NOTHING_FINISHED = "Сравнение начнётся завтра: первый день месяца ещё идёт";

export function analyticsPanelHtml({ title, help, ...panel }: Panel & { help?: string }): Html {
  return panelHtml({ ...panel, title: html`<span>${title}</span>${help && hintIcon(help)}` });
}

/** No change is written with a plus, and so is what tenths show as none. */
export function signOf(change: number): string {
  return change < 0 && Math.round(-change * 10) > 0 ? "−" : "+";
}

/** With at most one decimal. */
export function tenths(value: number): string {
  return formatNumber((Math.sign(value) * Math.round(Math.abs(value) * 10)) / 10);
}

/** Without a verdict it has no tone. */
export function verdictHtml(text: string, isGood?: boolean): Html {
  const tone = isGood !== undefined && (isGood ? "is-good" : "is-bad");
  return html`<span class="${classes("dirb-an-change", tone)}">${text}</span>`;
}

export function percentChangeHtml(now: number, earlier: number | undefined, isRiseGood = true): Html {
  const change = changePct(now, earlier);
  if (change === null) return verdictHtml("");
  return verdictHtml(`${signOf(change)}${Math.abs(change)}%`, change >= 0 === isRiseGood);
}

export function cityNameHtml(name: string): Html {
  return html`<span data-i18n-skip>${name}</span>`;
}
