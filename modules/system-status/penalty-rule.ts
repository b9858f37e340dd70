// The form «Штраф за незакрытый день». The growth and the cap are not edited here: they go back as they came.
import type { UnclosedPenaltyConfig } from "../../contracts/approvals";
import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import { findElements } from "../../lib/dom/elements";
import { paintText } from "../../lib/dom/paint";
import { isUntouched, showDrawnValue } from "../../lib/dom/patch-fields";
import { formatAmount, isMoneyText, parseMoney } from "../../lib/domain/money";
import { asNumber, asText, isRecord } from "../../lib/parse";
import { createCommand } from "../../lib/screen/command";
import { createForm } from "../../lib/screen/form";
import { createRead } from "../../lib/screen/read";

const FIRST_INCREMENT = 250;
const LEAST_CAP = 1000;
const WHOLE_DAY = /^([01]\d|2[0-3]):[0-5]\d$/;

const money = (amount: number) => formatAmount(amount, "RUB", "ru-RU");
const wholeFrom = (least: number, value: unknown) => Math.max(least, Math.round(asNumber(value)));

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
  return [0, 1, 2].map((day) => money(Math.min(maxRub, amountRub + day * incrementRub))).join(" → ");
}

function problemOf({ amountRub, maxRub, time }: UnclosedPenaltyConfig): [message: string, field: string] | undefined {
  if (!(amountRub >= 0)) return ["Укажи сумму от 0 ₽", "amountRub"];
  if (amountRub > maxRub) return [`Первый штраф не может быть больше лимита ${money(maxRub)}`, "amountRub"];
  return WHOLE_DAY.test(time) ? undefined : ["Укажи время от 00:00 до 23:59", "time"];
}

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
    onStatus({ failure, hasData }) {
      const isTold = failure && !(failure.mode === "quiet" && hasData);
      paintText(elements.systemPenaltyConfigError, isTold ? failure.message : "");
      if (failure && !hasData) paintText(elements.systemPenaltyState, "Недоступно");
    },
  });
  const save = createCommand(host, { failure: "Не удалось сохранить настройку", keyField: false });
  createForm<UnclosedPenaltyConfig>(host, elements.systemPenaltyConfig, {
    read(fields) {
      const kept = rule.data;
      if (!kept) return fields.refuse("Настройка ещё не загружена");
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
    // A rule that somebody else has changed since this one was drawn is refused, and then shown.
    send: (typed) =>
      save.send({
        path: "/api/system/unclosed-penalty-config",
        method: "PUT",
        body: { ...typed, before: rule.data },
      }),
    success: "Настройка штрафа сохранена",
    failed: ({ kind }) => kind === "conflict" && rule.reload(),
    done(_outcome, { values }) {
      rule.amend(() => values);
      return rule.reload();
    },
  });

  function lockFields(): void {
    amount.disabled = time.disabled = !enabled.checked;
  }

  /** What the person has changed and not saved yet stays as they left it. The other fields follow the server. */
  function paint(config: UnclosedPenaltyConfig | undefined): void {
    elements.systemPenaltyFields.disabled = !config;
    if (!config) return;
    const growth = growthText(config);
    paintText(elements.systemPenaltyState, config.enabled ? `${growth} · ${config.time}` : "Выключено");
    elements.systemPenaltyState.classList.toggle("tone-good", config.enabled);
    paintText(
      elements.systemPenaltyPolicyHint,
      `Один кейс: ${growth}. Закрытие останавливает рост, после третьего дня сумма не меняется. Старые штрафы не пересчитываются; отмена снимает весь кейс.`,
    );
    const untouched = [enabled, amount, time].filter((field) => field.disabled || isUntouched(field));
    enabled.defaultChecked = config.enabled;
    amount.defaultValue = String(config.amountRub);
    time.defaultValue = config.time;
    for (const field of untouched) showDrawnValue(field);
    lockFields();
  }

  enabled.addEventListener("change", lockFields, { signal: host.signal });
  return rule;
}
