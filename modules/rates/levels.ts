// The fields of salary rates, for the network and for one city alike.
import type { Html } from "../../contracts/html";
import type { RateConfig, RateValues } from "../../contracts/rates";
import { html } from "../../lib/dom/html";
import { STATUS_LABELS } from "../../lib/domain/levels";
import { withoutBlanks, withoutCurrency } from "../../lib/domain/money";
import type { Fields } from "../../lib/screen/form-fields";
import { levelHtml } from "../../lib/screen/look/person";
import "./rates.css";

const RATE_LEVEL_ORDER = ["П", "СП", "Н", "Ш", "СШ", "ПРО", "ИФ", "0"];
const BOUNDS = { least: 100, most: 9_999_999 };

const grouped = (amount: number) => amount.toLocaleString("ru-RU");

function fmtRatePct(value: unknown): string {
  return typeof value === "number" && Number.isFinite(value) ? String(Math.round(value * 100) / 100) : "";
}

function rateBandLabels(first: number, second: number, sign: string): string[] {
  return [
    `до ${grouped(first)} ${sign}`,
    `${grouped(first)}–${grouped(second)} ${sign}`,
    `от ${grouped(second)} ${sign}`,
  ];
}

function percentField(name: string, value: number, factory: number | undefined, label: string): Html {
  return html`<label class="field rate-step">
    <span class="field-label" data-rate-label="${name}">${label}</span>
    <span class="rate-input"><input class="input" name="${name}" value="${fmtRatePct(value)}" inputmode="decimal" autocomplete="off" aria-label="${label}"><span class="note">%</span></span>
    ${Number.isFinite(factory) && html`<span class="note">зав. ${fmtRatePct(factory)} %</span>`}
  </label>`;
}

function boundField(name: string, step: number, value: number, factory: number | undefined, sign: string): Html {
  return html`<label class="field rate-gate" title="Сумма сбора, с которой включается следующий процент">
    <span class="field-label">от суммы</span>
    <span class="rate-input"><input class="input" name="${name}" value="${value}" inputmode="numeric" autocomplete="off" aria-label="от суммы · Ступень ${step}" data-rate-bound><span class="note">${sign}</span></span>
    ${factory !== undefined && html`<span class="note">зав. ${grouped(factory)}</span>`}
  </label>`;
}

function levelCardHtml(level: string, { tiers, bounds, defaults }: RateConfig, sign: string): Html | false {
  const rates = tiers[level];
  if (!Array.isArray(rates)) return false;
  const pair = bounds[level];
  const labels = pair ? rateBandLabels(...pair, sign) : rates.length === 1 ? ["со всей выручки"] : [];
  const name = STATUS_LABELS[level]?.split(" — ")[1] ?? level;
  const steps = rates.flatMap((rate, place) => [
    place > 0 &&
      pair &&
      boundField(
        `bound-${level}-${place - 1}`,
        place + 1,
        pair[place - 1] ?? 0,
        defaults.bounds[level]?.[place - 1],
        sign,
      ),
    percentField(
      `tier-${level}-${place}`,
      rate,
      defaults.tiers[level]?.[place],
      labels[place] ?? `Ступень ${place + 1}`,
    ),
  ]);
  return html`<fieldset class="card rate-card" data-key="${level}"><legend>${levelHtml(level)} <b>${name}</b></legend><div class="rate-ladder">${steps}</div></fieldset>`;
}

export function ratesHtml(config: RateConfig, sign: string): Html {
  return html`<div class="rate-cards">${RATE_LEVEL_ORDER.map((level) => levelCardHtml(level, config, sign))}
    <fieldset class="card rate-card" data-key="trainee"><legend><b>Стажировщик</b></legend>
      <div class="rate-ladder">${percentField("trainee", config.trainee, config.defaults.trainee, "Доля выручки · только смены «П»")}</div>
    </fieldset>
  </div>`;
}

/** A field shows two decimals of the rate that it holds, and saving another one must not cut the rest off. */
function readPercent(fields: Fields, name: string, held: number): number {
  const text = fields.text(name).replace(",", ".");
  if (text === fmtRatePct(held)) return held;
  const percent = Number(text);
  if (!text || !Number.isFinite(percent)) fields.refuse("Все поля должны быть числом", name);
  if (percent < 0 || percent > 100) fields.refuse("Процент — от 0 до 100", name);
  return percent;
}

/** The labels beside the fields write «50 000», so people do, too. */
function readBound(fields: Fields, name: string, sign: string): number {
  const text = withoutBlanks(withoutCurrency(fields.text(name)));
  if (!/^\d+$/.test(text)) fields.refuse(`Границы должны быть целым числом (${sign})`, name);
  const bound = Number(text);
  if (bound < BOUNDS.least || bound > BOUNDS.most) {
    fields.refuse(`Граница должна быть в диапазоне 100…9999999 ${sign}`, name);
  }
  return bound;
}

export const rateValuesOf = ({ tiers, bounds, trainee }: RateValues): RateValues => ({ tiers, bounds, trainee });

export function readRates(fields: Fields, held: RateValues, sign: string): RateValues {
  const { tiers, bounds } = held;
  const read = Object.entries(tiers).map(([level, rates]) => [
    level,
    rates.map((rate, place) => readPercent(fields, `tier-${level}-${place}`, rate)),
  ]);
  const trainee = readPercent(fields, "trainee", held.trainee);
  const pairs = Object.keys(bounds).map((level) => {
    const [lower, upper] = [0, 1].map((place) => readBound(fields, `bound-${level}-${place}`, sign)) as [
      number,
      number,
    ];
    if (lower >= upper) fields.refuse(`${level}: первая граница должна быть меньше второй`, `bound-${level}-0`);
    return [level, [lower, upper]];
  });
  return { tiers: Object.fromEntries(read), bounds: Object.fromEntries(pairs), trainee };
}

/** The bands are named anew while a bound is typed, before anything is saved. */
export function relabelBands(form: HTMLFormElement, field: HTMLInputElement, sign: string): void {
  const level = field.name.split("-")[1] ?? "";
  const boundOf = (place: number) =>
    Number(withoutBlanks((form.elements.namedItem(`bound-${level}-${place}`) as HTMLInputElement).value));
  const [lower, upper] = [boundOf(0), boundOf(1)];
  if (!(lower > 0 && upper > 0)) return;
  for (const [place, label] of rateBandLabels(lower, upper, sign).entries()) {
    const caption = form.querySelector(`[data-rate-label="${CSS.escape(`tier-${level}-${place}`)}"]`);
    if (caption && caption.textContent !== label) caption.textContent = label;
  }
}

/** A repaint leaves the names that a typed bound has given. */
export function relabelAllBands(form: HTMLFormElement, sign: string): void {
  for (const bound of form.querySelectorAll<HTMLInputElement>("[data-rate-bound]")) relabelBands(form, bound, sign);
}
