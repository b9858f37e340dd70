// The rules of the shares' editor: its rows, their sum, and the list that is saved from them.
import type { DirectorPartner } from "../../../../contracts/director";
import { isCanonicallyEqual } from "../../../../lib/canonical-json";
import { sumOf } from "../../../../lib/domain/money";
import { judgeField } from "../../../../lib/screen/theirs";
import { sharePercent } from "../figures";

export interface PartnerDraftRow {
  /** Empty for a partner who was added in the editor. */
  key: string;
  label: string;
  /** The percent as it is typed. */
  pctWhole: string;
  /** The saved share. Its percent is drawn with one decimal, and stands for all of it until another is typed. */
  pct?: number;
  /** What another owner has stored beside what is typed here. */
  theirs?: { label?: string; pctWhole?: string; isRemoved?: true };
}

const FIRST_LETTER = 0x430;
/** The spelling of the thirty-two Russian letters that follow each other in Unicode. */
const LATIN = "a b v g d e zh z i y k l m n o p r s t u f h c ch sh sch  y  e yu ya".split(" ");

export function dirbPartnerKeyFrom(label: string, taken: ReadonlySet<string>): string {
  const spelled = label
    .toLowerCase()
    .replace(/\u0451/g, "e")
    .replace(/[\u0430-\u044f]/g, (letter) => LATIN[letter.charCodeAt(0) - FIRST_LETTER] ?? "")
    .replace(/[^a-z0-9_]+/g, "_")
    .replace(/^_+|_+$/g, "")
    .slice(0, 28);
  const stem = spelled.length < 2 ? "partner" : spelled;
  let key = stem;
  for (let number = 2; taken.has(key); number++) key = `${stem}_${number}`;
  return key;
}

const drawnPercent = (share: number) => String(sharePercent(share));

const texts = ({ label, key, pct }: DirectorPartner) => ({ label: label || key, pctWhole: drawnPercent(pct) });

export function rowsOf(partners: readonly DirectorPartner[]): PartnerDraftRow[] {
  return partners.map((partner) => ({ key: partner.key, pct: partner.pct, ...texts(partner) }));
}

/** Another owner has saved `now` over the shares `from` which the rows were made. What was typed stays, and theirs shows. */
export function metRows(
  rows: readonly PartnerDraftRow[],
  from: readonly DirectorPartner[],
  now: readonly DirectorPartner[],
): PartnerDraftRow[] {
  const known = new Map(from.map((partner) => [partner.key, texts(partner)]));
  const kept = rows.flatMap((row): PartnerDraftRow[] => {
    const [shown, partner] = [known.get(row.key), now.find(({ key }) => key === row.key)];
    if (!partner) {
      const isTouched = row.label !== shown?.label || row.pctWhole !== shown.pctWhole;
      return isTouched ? [{ ...row, theirs: shown && { isRemoved: true } }] : [];
    }
    const present = texts(partner);
    const label = judgeField({ typed: row.label, shown: shown?.label }, present.label);
    const share = judgeField({ typed: row.pctWhole, shown: shown?.pctWhole }, present.pctWhole);
    const theirs = { label: label.theirs, pctWhole: share.theirs };
    return [{ key: row.key, pct: partner.pct, label: label.value, pctWhole: share.value, theirs }];
  });
  // A partner whom this person has taken out stays out, unless there is something about them that they have not seen.
  const isNews = (partner: DirectorPartner) => !isCanonicallyEqual(known.get(partner.key) ?? null, texts(partner));
  const others = now.filter((partner) => !rows.some(({ key }) => key === partner.key) && isNews(partner));
  return [...kept, ...rowsOf(others)];
}

function shareOf({ pctWhole, pct }: PartnerDraftRow): number {
  return pct !== undefined && pctWhole === drawnPercent(pct) ? pct : Number(pctWhole.replace(",", ".")) / 100;
}

export function sumOfShares(rows: readonly PartnerDraftRow[]): { sum: number; isRight: boolean } {
  // Rounded, because in binary fractions 100.01 lies less than 0.01 from 100.
  const sum = Math.round(sumOf(rows, (row) => shareOf(row) || 0) * 1e8) / 1e6;
  return { sum, isRight: Math.round(Math.abs(sum - 100) * 1e6) < 1e4 };
}

/** The list to save, or what is wrong with the rows. */
export function partnersFrom(rows: readonly PartnerDraftRow[]): DirectorPartner[] | string {
  if (!rows.length) return "Нужен хотя бы один партнёр";
  const partners: DirectorPartner[] = [];
  for (const row of rows) {
    const [label, pct] = [row.label.trim(), shareOf(row)];
    if (!label) return "У каждого партнёра должно быть имя";
    if (!(pct >= 0 && pct <= 1)) return "Доля — от 0 до 100%";
    const key = row.key || dirbPartnerKeyFrom(label, new Set(partners.map((partner) => partner.key)));
    partners.push({ key, label, pct });
  }
  return partners;
}
