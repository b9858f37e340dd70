// The form «Штраф за незакрытый день». The growth and the cap are not edited here: they go back as they came.
import type { UnclosedPenaltyConfig } from "../../contracts/approvals";
import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import { findElements } from "../../lib/dom/elements";
import { paintText } from "../../lib/dom/paint";
import { formatAmount, isMoneyText, parseMoney } from "../../lib/domain/money";
import { asNumber, asText, isRecord } from "../../lib/parse";
import { createCommand } from "../../lib/screen/command";
import { createRead } from "../../lib/screen/read";
import { createSharedForm } from "../../lib/screen/shared-form";

const FIRST_INCREMENT = 250;
const LEAST_CAP = 1000;
const WHOLE_DAY = /^([01]\d|2[0-3]):[0-5]\d$/;

const money = (amount: number) => formatAmount(amount, "RUB", "ru-RU");
/**
 * Rounds first and then lifts to `least`, so the result is a whole number from `least` up: with 0
 * as the floor, 1500.4 becomes 1500 and -5 becomes 0.
 */
const wholeFrom = (least: number, value: unknown) => Math.max(least, Math.round(asNumber(value)));

/**
 * Takes the rule nested under `config` or lying bare in the reply. The amount is worked out first
 * because it is the floor of the cap: an amount of 800 with a cap of 500 gives a cap of 800, and
 * 1500 with no cap gives 1500, not 1000.
 */
export function parseRule(reply: Reply): UnclosedPenaltyConfig {
  const config: Record<string, unknown> = isRecord(reply.config) ? reply.config : reply;
  const amountRub = wholeFrom(0, config.amountRub);
  return {
    enabled: Boolean(config.enabled),
    amountRub,
    incrementRub: wholeFrom(0, config.incrementRub ?? FIRST_INCREMENT),
    maxRub: wholeFrom(amountRub, config.maxRub ?? LEAST_CAP),
    time: /^\d\d:\d\d$/.test(asText(config.time)) ? asText(config.time) : "09:00",
  };
}

/** «500 ₽ → 750 ₽ → 1 000 ₽»: what one case costs on each of its days. */
function growthText({ amountRub, incrementRub, maxRub }: UnclosedPenaltyConfig): string {
  // Day 0 costs the bare amount and each later day adds one increment, up to the cap: 600 with 250
  // and 1000 gives 600, 850 and 1000, since 1100 is cut.
  return [0, 1, 2].map((day) => money(Math.min(maxRub, amountRub + day * incrementRub))).join(" → ");
}

/**
 * The first test is negated on purpose: a sum that could not be read arrives as NaN, for which
 * `amountRub < 0` and `amountRub > maxRub` are both false. The field name goes back with the
 * message so that the refusal can point at its input.
 */
function problemOf({ amountRub, maxRub, time }: UnclosedPenaltyConfig): [message: string, field: string] | undefined {
  if (!(amountRub >= 0)) return ["Укажи сумму от 0 ₽", "amountRub"];
  if (amountRub > maxRub) return [`Первый штраф не может быть больше лимита ${money(maxRub)}`, "amountRub"];
  return WHOLE_DAY.test(time) ? undefined : ["Укажи время от 00:00 до 23:59", "time"];
}

/**
 * Ties one read to one form: the read paints the form, and the form takes its source from the
 * read. The read is returned so that the caller decides when to load and refresh.
 */
export function createPenaltyRule(host: Host, isAllowed: () => boolean) {
  const elements = findElements({
    systemPenaltyConfig: "form",
    systemPenaltyFields: "fieldset",
    systemPenaltyEnabled: "input",
    systemPenaltyAmount: "input",
    systemPenaltyTime: "input",
    systemPenaltyState: "element",
    systemPenaltyPolicyHint: "element",
    systemPenaltyConfigError: "element",
  });
  const { systemPenaltyEnabled: enabled, systemPenaltyAmount: amount, systemPenaltyTime: time } = elements;

  const rule = createRead<UnclosedPenaltyConfig>(host, {
    url: () => (isAllowed() ? "/api/system/unclosed-penalties" : undefined),
    bare: true,
    parse: parseRule,
    paint,
    failure: "Не удалось загрузить штрафы",
    // A quiet failure with data on hand stays untold, while others print their message; an empty
    // text clears the former one. The state line turns to «Недоступно» only when there is no rule
    // to show.
    onStatus({ failure, hasData }) {
      const isTold = failure && !(failure.mode === "quiet" && hasData);
      paintText(elements.systemPenaltyConfigError, isTold ? failure.message : "");
      if (failure && !hasData) paintText(elements.systemPenaltyState, "Недоступно");
    },
  });
  const save = createCommand(host, { failure: "Не удалось сохранить настройку", keyField: false });
  const form = createSharedForm<UnclosedPenaltyConfig>(host, elements.systemPenaltyConfig, {
    source: () => rule,
    // A reply without its own `config` is turned down here, because `parseRule` would read a bare
    // one as a rule and fill it with defaults: amount 0, increment 250, cap 1000.
    parse: (reply) => (isRecord(reply.config) ? parseRule(reply) : undefined),
    draw(config) {
      // Sets the defaults and not the live values: a browser shows a new default only in a control
      // that the user has not touched, so a refresh leaves typed text alone.
      enabled.defaultChecked = config.enabled;
      amount.defaultValue = String(config.amountRub);
      time.defaultValue = config.time;
    },
    shown: lockFields,
    // `kept` supplies the increment and the cap, which have no inputs. Text that is no sum becomes
    // NaN, which `problemOf` then reports.
    read(fields, kept) {
      const text = fields.text("amountRub");
      const typed = {
        ...kept,
        enabled: fields.checked("enabled"),
        amountRub: isMoneyText(text) ? parseMoney(text) : Number.NaN,
        time: fields.text("time"),
      };
      const problem = problemOf(typed);
      // Its fields are locked while it is off, so a slip in one of them must not keep the penalty on.
      if (problem && !typed.enabled) return { ...kept, enabled: false };
      return problem ? fields.refuse(...problem) : typed;
    },
    valuesOf: (config) => config,
    send: (body) => save.send({ path: "/api/system/unclosed-penalty-config", method: "PUT", body }),
    success: "Настройка штрафа сохранена",
  });

  // Goes by the checkbox as it stands, not by the loaded rule, so ticking it opens the fields
  // before anything is saved.
  function lockFields(): void {
    amount.disabled = time.disabled = !enabled.checked;
  }

  function paint(config: UnclosedPenaltyConfig | undefined): void {
    // Disabling the fieldset disables the controls inside it, so nothing can be edited or sent
    // until a rule has arrived.
    elements.systemPenaltyFields.disabled = !config;
    if (!config) return;
    const growth = growthText(config);
    paintText(elements.systemPenaltyState, config.enabled ? `${growth} · ${config.time}` : "Выключено");
    elements.systemPenaltyState.classList.toggle("tone-good", config.enabled);
    paintText(
      elements.systemPenaltyPolicyHint,
      `Один кейс: ${growth}. Закрытие останавливает рост, после третьего дня сумма не меняется. Старые штрафы не пересчитываются; отмена снимает весь кейс.`,
    );
    form.show(config);
  }

  enabled.addEventListener("change", lockFields, { signal: host.signal });
  return rule;
}
