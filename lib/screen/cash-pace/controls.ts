/**
 * The pace's history and the network's target, for Home and the analysis.
 *
 *   const controls = createPaceControls(host, place, { scope: "home", reload: read.reload });
 *   controls.show(record);      after every read that was answered
 *
 * Home sets the target for everybody. In the analysis a typed one is only tried out: send `triedTarget()` with the read.
 */
import type { CashPacePrefs, PacePeriod } from "../../../contracts/cash-pace";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { classes, marksHtml } from "../../dom/marks";
import { patch } from "../../dom/patch";
import { showDrawnValue } from "../../dom/patch-fields";
import { OWNERS } from "../../settings";
import { bindActions } from "../actions";
import { createCommand } from "../command";
import { buttonHtml, segmentsHtml } from "../look/controls";
import { moneyText, readMoney } from "../money-field";
import { report } from "../outcome";
import { MAX_TARGET, readCashPacePrefs, saveCashPacePrefs } from "./prefs";
import type { HomeCashPace } from "./record";
import "./controls.css";

const TYPING_PAUSE_MS = 650;
const PERIODS: readonly (readonly [PacePeriod, string])[] = [
  ["month", "Этот месяц"],
  ["30", "30 кал. дней"],
  ["60", "60 кал. дней"],
  ["90", "90 кал. дней"],
];

type Scope = "home" | "analysis";

function lockOf(record: HomeCashPace | undefined): string | undefined {
  if (record?.mixedCurrency) return "Цель сети недоступна при разных валютах";
  return record?.canSetTarget ? undefined : `Общую цель задают ${OWNERS.either}`;
}

function cashPaceControlsHtml(scope: Scope, prefs: CashPacePrefs, record?: HomeCashPace, problem = ""): Html {
  const lock = lockOf(record);
  const currency = record?.currencyCode ?? "RUB";
  const sign = currency === "RUB" ? "₽" : currency;
  const choices = [
    { value: "weekday", label: "Такие же дни недели" },
    { value: "all", label: "Все дни" },
  ];
  const fieldMarks = { disabled: Boolean(lock), title: lock, "aria-invalid": problem ? "true" : undefined };
  return html`<div class="pace-controls" data-cash-pace-controls="${scope}">
    ${segmentsHtml({ label: "Выбор исторической базы", mark: "data-cash-pace-mode", chosen: prefs.mode, choices })}
    <label class="pace-period"><span>Глубина истории</span><select class="input" aria-label="Глубина истории" data-cash-pace-period>${PERIODS.map(
      ([value, label]) => html`<option value="${value}" ${value === prefs.period && "selected"}>${label}</option>`,
    )}</select></label>
    <label class="${classes("pace-target", lock && "is-disabled")}"${marksHtml({ title: lock })}><span>Цель сети</span><span class="input-wrap">
      <input class="input" type="text" inputmode="numeric" autocomplete="off" maxlength="20" placeholder="${sign}"
        aria-label="Цель сети, ${currency}" value="${moneyText(Number(prefs.target))}" data-cash-pace-target${marksHtml(fieldMarks)}>
      <span class="input-unit" aria-hidden="true">${sign}</span>
    </span></label>
    ${buttonHtml({ label: "Применить", marks: { "aria-label": "Применить цель", "data-cash-pace-apply": true, "data-requires-write": true, disabled: Boolean(lock) } })}
    ${problem && html`<p class="field-error" role="alert">${problem}</p>`}
  </div>`;
}

export function createPaceControls(host: Host, place: HTMLElement, options: { scope: Scope; reload(): unknown }) {
  const save = createCommand(host, { failure: "Не удалось сохранить цель сети", keyField: false });
  const field = () => place.querySelector<HTMLInputElement>("[data-cash-pace-target]");
  let record: HomeCashPace | undefined;
  let drawnTarget = "";
  let problem = "";
  /** Runs from a key until the text is taken. */
  let pause: ReturnType<typeof setTimeout> | undefined;
  /** The last amount asked for, until its save has ended. */
  let wanted: number | undefined;
  let tried = 0;

  /** The field is the person's while they are in it, and until what they typed is saved or mended. */
  function paint(): void {
    const prefs = readCashPacePrefs(host.state);
    const isFocused = document.activeElement === field();
    const isTheirs = isFocused || problem || pause !== undefined || wanted !== undefined;
    if (!isTheirs) drawnTarget = tried ? String(tried) : prefs.target;
    patch(place, cashPaceControlsHtml(options.scope, { ...prefs, target: drawnTarget }, record, problem));
    const input = field();
    if (input && !isTheirs) showDrawnValue(input);
  }

  async function saveSharedCashPaceTarget(amount: number): Promise<void> {
    const outcome = await save.send({ path: "/api/ops-settings", body: { cashPaceTargetMinor: amount * 100 } });
    if (outcome.kind === "accepted") saveCashPacePrefs(host.state, { target: amount });
    if (wanted !== undefined && wanted !== amount) return saveSharedCashPaceTarget(wanted);
    wanted = undefined;
    paint();
    if (report(host, outcome, "Цель сети обновлена для всех")) await options.reload();
  }

  /** The network's own target, and none, end the trial. */
  function tryTarget(amount: number): void {
    const before = tried;
    tried = String(amount) === readCashPacePrefs(host.state).target ? 0 : amount;
    if (tried !== before) void options.reload();
  }

  function applyTarget(): void {
    clearTimeout(pause);
    pause = undefined;
    const typed = readMoney(field()?.value ?? "");
    problem = "problem" in typed ? typed.problem : "";
    if ("amount" in typed) {
      const amount = Math.min(MAX_TARGET, typed.amount);
      if (options.scope === "analysis") tryTarget(amount);
      else {
        const isSaving = wanted !== undefined;
        wanted = amount;
        if (!isSaving) void saveSharedCashPaceTarget(wanted);
      }
    }
    paint();
  }

  function choose(next: { mode: string } | { period: string }): unknown {
    saveCashPacePrefs(host.state, next);
    paint();
    return options.reload();
  }

  bindActions(host, place, {
    click: { "cash-pace-mode": (mode) => choose({ mode }), "cash-pace-apply": applyTarget },
    change: {
      "cash-pace-period": (_mark, { value }) => choose({ period: value }),
      // What the pause has sent already is not sent again on leaving.
      "cash-pace-target": () => pause !== undefined && applyTarget(),
    },
    input: {
      "cash-pace-target"() {
        clearTimeout(pause);
        pause = setTimeout(applyTarget, TYPING_PAUSE_MS);
      },
    },
  });
  const { signal } = host;
  function applyOnEnter(event: KeyboardEvent): void {
    if (event.key !== "Enter" || event.target !== field()) return;
    event.preventDefault();
    applyTarget();
  }
  place.addEventListener("keydown", applyOnEnter, { signal });
  // An emptied field shows the target that holds as soon as it is left.
  place.addEventListener("focusout", () => setTimeout(paint), { signal });
  signal.addEventListener("abort", () => clearTimeout(pause));

  return {
    /** Mirrors the server's target. The rights of the last record hold while another history is being read. */
    show(read: HomeCashPace): void {
      record = read;
      saveCashPacePrefs(host.state, { target: read.sharedTarget });
      paint();
    },
    /** For a new visit: a mistyped or tried target of the last one is forgotten. */
    reset(): void {
      clearTimeout(pause);
      pause = undefined;
      problem = "";
      tried = 0;
      // On a screen that is left and opened again at once, it still has the focus of the last visit.
      field()?.blur();
      paint();
    },
    /** In whole units; 0 while the network's own holds. */
    triedTarget: () => tried,
  };
}
