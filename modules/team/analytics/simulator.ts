// What the score would be with better components. The preview is the page's own; the button asks the formula itself.
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { EmployeeRatingV2, PersonRating } from "../../../contracts/rating";
import { html } from "../../../lib/dom/html";
import { payrollRange } from "../../../lib/domain/calendar";
import { sumOf } from "../../../lib/domain/money";
import { clampScore, formulaNumber } from "../../../lib/domain/rating";
import { asFigure, asNumber, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import { isFailed } from "../../../lib/screen/outcome";
import { componentCardsHtml, shownEntry, signed } from "../../../lib/screen/rating/components";
import type { Subject } from "./context";

type Targets = Readonly<Record<string, number>>;

/** Replaced at every move, so that an answer about other sliders is known to be late. */
interface Trial {
  /**
   * Holds just the sliders that were touched; the others keep following the entry's own scores.
   */
  moved: Targets;
  status?: string;
  isSending?: boolean;
  /**
   * The server's result, which takes the place of the local forecast while it is present. A null
   * score is shown as a dash.
   */
  answer?: { score: number | null; delta: number };
}

const ROLE_LABELS = { photographer: "Фотограф", city_leader: "Руководитель города" };

/**
 * Components that are unavailable or have no score get no target and stay out of the mean. A
 * slider moved to 0 keeps its 0, because ?? falls back just on null or undefined.
 */
function targetsOf({ components }: EmployeeRatingV2, moved: Targets): Targets {
  const measured = Object.entries(components).filter(([, { available, score }]) => available && score !== null);
  return Object.fromEntries(measured.map(([key, { score }]) => [key, moved[key] ?? clampScore(score)]));
}

/** The weighted mean of the sliders. Until one is moved, the score itself. */
function forecastOf(entry: EmployeeRatingV2, moved: Targets): number {
  const sliders = Object.entries(targetsOf(entry, moved));
  const weightOf = (key: string) => entry.components[key]?.weight ?? 0;
  const weights = sumOf(sliders, ([key]) => weightOf(key));
  // The mean need not equal the published score, so an untouched simulator shows that score and
  // not a gain nobody asked for. Weights that add up to 0 would otherwise divide by zero.
  if (weights === 0 || Object.keys(moved).length === 0) return clampScore(entry.score);
  // With targets 80 at weight 3 and 40 at weight 1 this is 280 / 4 = 70; moving the second to 0
  // gives 240 / 4 = 60.
  return Math.round(sumOf(sliders, ([key, target]) => target * weightOf(key)) / weights);
}

/**
 * Person and rating are read through functions at the moment of use. The repaint has to draw the
 * markup again, as the trial has no other way to the screen.
 */
interface Dialog {
  root: HTMLElement;
  subject(): Subject | undefined;
  rating(): PersonRating | undefined;
  repaint(): void;
}

export function createSimulator(host: Host, { root, subject, rating, repaint }: Dialog) {
  const simulate = createCommand(host, { failure: "Симуляция недоступна", keyField: false });
  let trial: Trial = { moved: {} };

  function shownRating() {
    const data = rating();
    return data && shownEntry(data);
  }

  // Every later change of the trial goes through here, so state and screen move together.
  function show(next: Trial): void {
    trial = next;
    repaint();
  }

  async function run(): Promise<void> {
    const [who, shown, { moved }] = [subject(), shownRating(), trial];
    if (!who || !shown) return;
    // Kept as an object of its own, because its identity is compared once the reply is in.
    const asked = { moved, isSending: true, status: "Сверяю с серверной формулой…" };
    show(asked);
    const outcome = await simulate.send({
      path: `/api/ratings/simulate/${encodeURIComponent(who.id)}`,
      body: {
        city: who.city,
        ...payrollRange(who.month, "month"),
        roleKey: shown.role,
        targets: targetsOf(shown.entry, moved),
      },
    });
    // A slider moved or a reset during the request has put another object in place, and this
    // reply, whether result or error, no longer belongs to what is shown.
    if (trial !== asked) return;
    // The moved sliders stay in place after a failure. An outcome that is neither accepted nor
    // failed returns to the standing hint.
    if (outcome.kind !== "accepted") return show({ moved, status: isFailed(outcome) ? outcome.message : undefined });
    const { projectedScore, delta, ruleVersion } = outcome.reply;
    const number = formulaNumber(asText(ruleVersion));
    const status = `Расчёт по ${number ? `формуле ${number}` : "активной формуле"}. Ничего не сохранено.`;
    show({ moved, status, answer: { score: asFigure(projectedScore), delta: asNumber(delta) } });
  }

  function reset(): void {
    // An input that the user has moved no longer follows its value attribute, so each slider is
    // put back by hand, not left to the repaint.
    for (const slider of root.querySelectorAll<HTMLInputElement>("[data-rating-sim-target]"))
      slider.value = slider.defaultValue;
    show({ moved: {} });
  }

  function markup(): Html {
    const shown = shownRating();
    if (!shown) return html``;
    const { moved, status, isSending, answer } = trial;
    const [role, current, forecast] = [
      ROLE_LABELS[shown.role],
      clampScore(shown.entry.score),
      forecastOf(shown.entry, moved),
    ];
    // The server's answer wins over the page's own forecast. Without one, the change is counted
    // here: a forecast of 76 against a present 70 gives 6.
    const { score, delta } = answer ?? { score: forecast, delta: forecast - current };
    const eyebrow = shown.role === "photographer" ? "СИМУЛЯТОР · ФОТОГРАФ" : "СИМУЛЯТОР · РУКОВОДИТЕЛЬ ГОРОДА";
    return panelHtml({
      title: "Что даст рост показателей",
      note: buttonHtml({ label: "Сбросить", kind: "quiet", isSmall: true, marks: { "data-rating-sim-reset": true } }),
      body: html`<div class="stack">
        <p class="note">${eyebrow}</p>${componentCardsHtml(shown.entry, targetsOf(shown.entry, moved))}
        <div class="toolbar">
          <span><span class="note">Сейчас</span> <b class="title">${current}</b></span>
          <span><span class="note">Прогноз</span> <b class="title" data-rating-forecast>${score ?? "—"}</b></span>${signed(delta)}
          <span class="push">${buttonHtml({ label: "Проверить формулой", marks: { "data-rating-sim-run": true, "aria-busy": isSending && "true" } })}</span>
        </div>
      </div>`,
      foot: html`<span role="status">${status ?? `Симулятор считает роль «${role}», ничего не записывает и не меняет рейтинг.`}</span>`,
      marks: { "data-rating-simulator": true },
    });
  }

  // A slider move builds a trial from the targets alone. Earlier answer, status and busy mark fall
  // away with it, and the forecast is the page's own again until the next check.
  bindActions(host, root, {
    click: { "rating-sim-run": run, "rating-sim-reset": reset },
    input: { "rating-sim-target": (key, { value }) => show({ moved: { ...trial.moved, [key]: Number(value) } }) },
  });
  return { markup, reset };
}
