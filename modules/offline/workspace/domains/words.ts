import { POST_STATUS_META } from "../../../../lib/domain/post-statuses";
import { SHIFT_STATUS_MAP } from "../../../../lib/domain/shift-board";
import { EMP_STATUS_MAP } from "../../../../lib/domain/staff-tables";
import { INV_STATUS_MAP } from "../../../../lib/domain/stock-tables";
import { asText } from "../../../../lib/parse";

type Words = Readonly<Record<string, { label: string } | undefined>>;

const STATUS_WORDS: Readonly<Record<string, Words | undefined>> = {
  employees: EMP_STATUS_MAP,
  inventory: INV_STATUS_MAP,
  posts: POST_STATUS_META,
  shifts: SHIFT_STATUS_MAP,
};

/** As the domain's own screen says it. A code without words is a sign for machines. */
export function statusWord(domain: string, code: unknown): string {
  return STATUS_WORDS[domain]?.[asText(code)]?.label ?? "";
}

/** A server's time on this device's clock. */
export function momentText(stamp: unknown): string {
  const moment = new Date(asText(stamp));
  return Number.isNaN(moment.getTime()) ? asText(stamp) : moment.toLocaleString("ru-RU");
}
