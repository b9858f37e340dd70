/*
 * Turns the codes in saved data into the words that screens use for them, and recognises codes for
 * which there is no word. Label tables of the domain modules are merged by field name, and where
 * two tables under one field share a code, the one spread later wins. A lookup tries the statuses
 * tied to the read's address first, then the common table. The bare-code test is for values left
 * without a word, so that the caller can leave them out.
 */
import { ROLE_LABELS } from "../../../../lib/domain/account-roles";
import { APPROVAL_LABELS, KIND_LABELS } from "../../../../lib/domain/audit/display";
import { checkSourceMeta } from "../../../../lib/domain/checks";
import { DUEL_STATUS_LABELS } from "../../../../lib/domain/duels";
import { WORKFLOWS } from "../../../../lib/domain/gallery-workflows";
import { GAMIF_PERIOD_LABEL } from "../../../../lib/domain/game-periods";
import { POST_STATUS_META } from "../../../../lib/domain/post-statuses";
import { SHIFT_STATUS_MAP } from "../../../../lib/domain/shift-board";
import {
  EMP_STATUS_MAP,
  INTERVIEW_STATUSES,
  LEAD_SOURCE_MAP,
  LEAD_STATUS_MAP,
} from "../../../../lib/domain/staff-tables";
import {
  EQUIP_KIND_MAP,
  EQUIP_STATUS_MAP,
  INV_CATEGORY_MAP,
  INV_STATUS_MAP,
} from "../../../../lib/domain/stock-tables";
import { TASK_PRIORITIES, TASK_STATUSES } from "../../../../lib/domain/task-words";

type Words = Readonly<Record<string, string | { label: string }>>;

/** What the screens call the codes of a field. Where two screens differ, the reads of one are named below. */
const WORDS: Readonly<Record<string, Words>> = {
  status: {
    ...DUEL_STATUS_LABELS,
    ...INTERVIEW_STATUSES,
    ...EMP_STATUS_MAP,
    ...INV_STATUS_MAP,
    ...EQUIP_STATUS_MAP,
    ...POST_STATUS_META,
    ...TASK_STATUSES,
  },
  priority: TASK_PRIORITIES,
  approval: APPROVAL_LABELS,
  kind: { ...KIND_LABELS, ...EQUIP_KIND_MAP },
  category: INV_CATEGORY_MAP,
  role: ROLE_LABELS,
  period: GAMIF_PERIOD_LABEL,
  workflowStatus: Object.fromEntries(Object.entries(WORKFLOWS).map(([code, [label]]) => [code, label])),
  source: { ...LEAD_SOURCE_MAP, manual: checkSourceMeta("manual").title },
};

/**
 * The first matching pattern wins. The patterns have no g flag, so repeated test calls keep no
 * position between them.
 */
const OWN_STATUSES: readonly (readonly [paths: RegExp, words: Words])[] = [
  [/^\/api\/leads/, LEAD_STATUS_MAP],
  [/^\/api\/(shift-slots|my\/shifts)/, SHIFT_STATUS_MAP],
];

export function codeWord(path: string, field: string, code: string): string | undefined {
  // For another field this is false, and for an unlisted address undefined; both fall through to
  // the common table. A listed address does not fall back code by code: a lead status absent from
  // LEAD_STATUS_MAP gets no word.
  const own = field === "status" && OWN_STATUSES.find(([paths]) => paths.test(path))?.[1];
  const words = own || WORDS[field];
  // Looks at own keys only, so a code such as "constructor" does not pick up something inherited
  // from Object.
  const word = words && Object.hasOwn(words, code) ? words[code] : undefined;
  return typeof word === "object" ? word.label : word;
}

/** Fields that hold the server's codes. One that no screen has a word for tells a person nothing. */
const CODED = new Set([...Object.keys(WORDS), "code", "type"]);

/**
 * A lower-case Latin letter followed by such letters, digits or underscores: "rent_2" is a bare
 * code, "Аренда" is not.
 */
export const isBareCode = (field: string, value: unknown): boolean =>
  CODED.has(field) && typeof value === "string" && /^[a-z][a-z\d_]*$/.test(value);
