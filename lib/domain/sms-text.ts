// A candidate's message: the server fills and bills it by the same rules as the settings' preview.
import type { SmsTemplateKind, SmsTemplates } from "../../contracts/hiring-sms";
import { dottedDate } from "./dates";

export const MAX_SMS_LENGTH = 670;

interface SmsFacts {
  name: string;
  /** "YYYY-MM-DD". */
  date: string;
  time: string;
  city: string;
  managerName: string;
  managerPhone: string;
}

const MARKERS = new Map(
  Object.entries<(facts: SmsFacts) => string>({
    имя: ({ name }) => name,
    дата: ({ date }) => dottedDate(date),
    время: ({ time }) => time,
    город: ({ city }) => city,
    менеджер: ({ managerName }) => managerName,
    телефон_менеджера: ({ managerPhone }) => managerPhone,
  }),
);

export const SMS_MARKERS = [...MARKERS.keys()].map((name) => `{${name}}`);

/** Why the text cannot be sent, or the empty text: what stands in braces and is no marker would reach the candidate as it is. */
export function smsTextProblem(template: string): string {
  const unknown = template.match(/\{[^{}]*\}/g)?.find((marker) => !SMS_MARKERS.includes(marker));
  return unknown ? `Переменной ${unknown} нет. Есть ${SMS_MARKERS.join(", ")}` : "";
}

export function smsTemplate(kind: SmsTemplateKind, city: SmsTemplates | undefined, general: SmsTemplates): string {
  return city?.[`${kind}Template`].trim() || general[`${kind}Template`].trim();
}

/** In one pass: a name that looks like a marker stays a name. */
export function fillSmsText(template: string, facts: SmsFacts): string {
  return template.replace(/\{([^{}]+)\}/g, (marker, name: string) => MARKERS.get(name)?.(facts) ?? marker);
}

/** One Cyrillic letter puts the whole message into the wide alphabet, and each part of a long one loses room to its header. */
export function smsSegments(text: string): number {
  const [single, part] = /^[ -Z_a-z\n]*$/.test(text) ? [160, 153] : [70, 67];
  return text.length <= single ? 1 : Math.ceil(text.length / part);
}
