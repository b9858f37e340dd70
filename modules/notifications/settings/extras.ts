// Quiet hours, the daily digest and the alert about a day below plan.
import type { Html } from "../../../contracts/html";
import type { NotificationExtras } from "../../../contracts/notifications";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { asNumber, asRecord, asText } from "../../../lib/parse";

/** "quietHours.from" */
type ExtrasPath = string;

/**
 * Hours may have one digit, minutes must have two: "7:30" gives "07:30", while "12:5" and "24:00"
 * give the fallback.
 */
function clockTime(value: unknown, fallback: string): string {
  const [, hours = "", minutes = ""] = /^(\d{1,2}):(\d\d)$/.exec(asText(value).trim()) ?? [];
  // Without a match hours is "", and Number("") is 0, so the empty string has to be ruled out by
  // itself or it would pass for midnight.
  const isTime = hours !== "" && Number(hours) < 24 && Number(minutes) < 60;
  return isTime ? `${hours.padStart(2, "0")}:${minutes}` : fallback;
}

/**
 * An empty value stays null, and it is sorted out first because the clamp below would make a
 * number of it. The rest is rounded and held within 1 to 100: 0 gives 1, 33.5 gives 34, "250"
 * gives 100.
 */
function percent(value: unknown): number | null {
  if (value === undefined || value === null || value === "") return null;
  return Math.min(100, Math.max(1, Math.round(asNumber(value, 1))));
}

/**
 * The result is complete whatever comes in. With no source it has all three rules off, quiet hours
 * from 23:00 to 09:00, the digest at 09:00 and no threshold. Edits made by withExtra pass through
 * here as well.
 */
export function parseExtras(source?: unknown): NotificationExtras {
  const { quietHours, dailyDigest, belowPlanAlert } = asRecord(source);
  const [quiet, digest, alert] = [asRecord(quietHours), asRecord(dailyDigest), asRecord(belowPlanAlert)];
  return {
    quietHours: {
      enabled: Boolean(quiet.enabled),
      from: clockTime(quiet.from, "23:00"),
      to: clockTime(quiet.to, "09:00"),
    },
    dailyDigest: { enabled: Boolean(digest.enabled), time: clockTime(digest.time, "09:00") },
    belowPlanAlert: { enabled: Boolean(alert.enabled), threshold: percent(alert.threshold) },
  };
}

/** Of what is typed the whole percents count, and none at all means any shortfall. */
export function typedPercent(text: string): number | null {
  // "12.7" is cut to 12, not rounded. "много" gives NaN, which fails the comparison and so ends as
  // null, as 0 and "-5" do; percent would lift those two to 1.
  const typed = Number.parseInt(text, 10);
  return typed >= 1 ? Math.min(100, typed) : null;
}

/**
 * The given extras stay untouched: one field is replaced in a copy, and the whole copy is parsed
 * again, so an unusable value turns into its default. A group that parseExtras doesn't know is
 * dropped.
 */
export function withExtra(extras: NotificationExtras, path: ExtrasPath, value: unknown): NotificationExtras {
  const [group = "", field = ""] = path.split(".");
  return parseExtras({ ...extras, [group]: { ...asRecord(asRecord(extras)[group]), [field]: value } });
}

interface Rule {
  group: keyof NotificationExtras;
  icon: string;
  title: string;
  text: string;
  inputs: Html;
}

/**
 * The path in the mark comes back to the change handler, which hands it on to withExtra.
 */
function timeHtml(label: string, path: ExtrasPath, value: string, disabled: boolean): Html {
  const marks = { "data-notif-time": path, value, disabled };
  return html`<label>${label} <input class="input" type="time"${marksHtml(marks)}></label>`;
}

export function extrasHtml({ quietHours, dailyDigest, belowPlanAlert }: NotificationExtras): Html {
  // A null threshold leaves the field empty, so that the dash of its placeholder shows.
  const percentMarks = { value: belowPlanAlert.threshold ?? "", disabled: !belowPlanAlert.enabled };
  const rules: Rule[] = [
    {
      group: "quietHours",
      icon: "moon",
      title: "Тихие часы",
      text: "Не присылать пуш в этот период. Колокол в приложении продолжит работать.",
      inputs: html`${timeHtml("с", "quietHours.from", quietHours.from, !quietHours.enabled)}
        ${timeHtml("по", "quietHours.to", quietHours.to, !quietHours.enabled)}`,
    },
    {
      group: "dailyDigest",
      icon: "newspaper",
      title: "Ежедневный дайджест",
      text: "Одна сводка дня в выбранное время вместо отдельных уведомлений.",
      inputs: timeHtml("в", "dailyDigest.time", dailyDigest.time, !dailyDigest.enabled),
    },
    {
      group: "belowPlanAlert",
      icon: "trending-down",
      title: "Алерт «ниже плана»",
      text: "Предупредить, если день закрылся ниже плана на заданный процент.",
      inputs: html`<label>на <input class="input" type="number" min="1" max="100" step="1" inputmode="numeric" placeholder="—" data-notif-percent="belowPlanAlert.threshold"${marksHtml(percentMarks)}> %</label>`,
    },
  ];
  // The group is at once the key to its state here, the row's key and the start of the switch's
  // path, as in "quietHours.enabled".
  const isOn = { quietHours, dailyDigest, belowPlanAlert };
  return html`${rules.map(({ group, icon: name, title, text, inputs }) => {
    const { enabled } = isOn[group];
    const marks = { title, checked: enabled, "data-notif-rule": `${group}.enabled` };
    return html`<div class="notif-rule" data-key="${group}">
      <label class="notif-rule-name">
        <span><b>${icon(name)}${title}</b> <span class="note">${text}</span></span>
        <input class="switch" type="checkbox" role="switch"${marksHtml(marks)}>
      </label>
      <div class="${classes("notif-rule-inputs", !enabled && "is-off")}">${inputs}</div>
    </div>`;
  })}`;
}
