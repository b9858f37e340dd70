// The SMS settings, parsed where they enter, and the sample that previews are filled with.
import type { HiringSmsCity, HiringSmsConfig, HiringSmsLogItem, SmsTemplates } from "../../../../contracts/hiring-sms";
import type { Reply } from "../../../../contracts/reply";
import { cityDateIso } from "../../../../lib/domain/dates";
import { fillSmsText } from "../../../../lib/domain/sms-text";
import { asNumber, asRecord, asRecords, asText } from "../../../../lib/parse";

/** A kind or a state that this page does not know is shown by its code. */
export type LogItem = Record<keyof HiringSmsLogItem, string>;

/**
 * The parsers below fill in every field, so code that receives this shape has no missing values to
 * test for.
 */
export interface SmsSettings {
  config: HiringSmsConfig;
  cities: HiringSmsCity[];
  items: LogItem[];
}

/**
 * The general config and each city row carry the same two texts, so both are read here.
 */
function templatesIn(row: Record<string, unknown>): SmsTemplates {
  return { confirmationTemplate: asText(row.confirmationTemplate), reminderTemplate: asText(row.reminderTemplate) };
}

/**
 * A flag is on only when the reply holds exactly true; 1 or "true" reads as off. A missing or null
 * lowBalanceRub becomes 300, but a 0 that was sent is not replaced by it. lastBalance is null when
 * it is not a number, which keeps an unknown balance apart from a balance of zero.
 */
export function parseConfig(value: unknown): HiringSmsConfig {
  const row = asRecord(value);
  return {
    ...templatesIn(row),
    enabled: row.enabled === true,
    notifyOwner: row.notifyOwner === true,
    naming: asText(row.naming).trim(),
    lowBalanceRub: asNumber(row.lowBalanceRub ?? 300),
    tokenConfigured: row.tokenConfigured === true,
    active: row.active === true,
    providerReady: row.providerReady === true,
    apiReady: row.apiReady === true,
    providerWarning: asText(row.providerWarning),
    lastBalance: typeof row.lastBalance === "number" ? row.lastBalance : null,
  };
}

/**
 * Defaults differ by field. confirmationEnabled and reminderEnabled are on unless the row says
 * exactly false, while the other flags need exactly true. A reminderMinutes of 0 becomes 120, just
 * as a missing one does. A log row without an id takes its position in the reply.
 */
export function parseSmsSettings(reply: Reply): SmsSettings {
  return {
    config: parseConfig(reply.config),
    cities: asRecords(reply.cities).map((row) => ({
      ...templatesIn(row),
      code: asText(row.code),
      title: asText(row.title),
      managerName: asText(row.managerName),
      managerPhone: asText(row.managerPhone),
      enabled: row.enabled === true,
      configured: row.configured === true,
      active: row.active === true,
      confirmationEnabled: row.confirmationEnabled !== false,
      reminderEnabled: row.reminderEnabled !== false,
      reminderMinutes: asNumber(row.reminderMinutes) || 120,
    })),
    items: asRecords(reply.items).map((row, place) => ({
      id: asText(row.id ?? place),
      cityCode: asText(row.cityCode),
      city: asText(row.city),
      candidate: asText(row.candidate),
      phone: asText(row.phone),
      kind: asText(row.kind),
      state: asText(row.state),
      error: asText(row.error),
    })),
  };
}

type SampleCity = Pick<HiringSmsCity, "title" | "managerName" | "managerPhone">;

/**
 * An empty title, manager name or phone falls back to the sample, as a missing city does, so the
 * preview has no gaps there. The time is fixed at 14:00, and the date is worked out for the
 * browser's own time zone, not the city's.
 */
export function renderSmsText(template: string, city: SampleCity | undefined, candidateName = "Анна"): string {
  return fillSmsText(template, {
    name: candidateName,
    date: cityDateIso(Intl.DateTimeFormat().resolvedOptions().timeZone),
    time: "14:00",
    city: city?.title || "Город",
    managerName: city?.managerName || "руководитель",
    managerPhone: city?.managerPhone || "+7 999 000-00-00",
  });
}
