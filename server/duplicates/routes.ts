/*
 * Lists groups of duplicate cards, and previews or carries out the merge of some of them into one
 * main card. Both writes find the main card by keepId and pass the other ids through the same
 * checks. The preview hands out a token that has to come back with the merge, which works the
 * preview out again and goes on only if the two tokens are equal. The answer of a finished merge
 * is kept in the world under the main card and the token, and a repeated request gets that answer
 * without a second merge.
 */
import type { MergePreview } from "../../contracts/duplicates";
import { asRecord, asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { demandCity, isManagement, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { accountsOf } from "../team/access";
import { type Card, demandCard } from "../team/cards";
import { areDuplicates, duplicateGroups } from "./groups";
import { mergeCards, previewMerge } from "./merge";

const MOST_DROPS = 20;

/** By the main card and the token, so that a merge whose answer was lost can be sent again. */
const resultsOf = worldRecords("duplicates.results", () => new Map<string, ReturnType<typeof resultOf>>());

const ofMainCard = { who: isManagement, find: ({ world, input }: Call) => demandCard(world, input.keepId) };

function readDrops({ world, account, input }: Call, keep: Card): Card[] {
  // A repeated id counts once, and anything but an array gives an empty set, which the next line
  // refuses.
  const ids = new Set(Array.isArray(input.dropIds) ? input.dropIds.map(asText) : []);
  // From 1 to 20 different cards are accepted. The main card may not be among them, because
  // mergeCards removes each drop from its city's employees.
  if (!ids.size || ids.size > MOST_DROPS || ids.has(keep.employee.id)) throw new Refusal(400, "Выбери карточки-дубли");
  const drops = [...ids].map((id) => demandCard(world, id));
  // A drop may belong to another city than the main card, so the caller's right is demanded for
  // each drop's own city.
  for (const { city } of drops) demandCity(account, city);
  if (!areDuplicates([keep, ...drops]))
    throw new Refusal(409, "Эти карточки больше не совпадают. Открой поиск дублей заново");
  // The search proposes the card with the sign-in as the main one. Checks that wait on its person's phone name that card,
  // and would never be sent under another.
  if (!accountsOf(keep).length && drops.some((drop) => accountsOf(drop).length))
    throw new Refusal(409, "Вход в CRM теперь у другой карточки. Открой поиск дублей заново");
  return drops;
}

/** Somebody has confirmed that the namesakes are one person. */
const isOnePerson = ({ input }: Call) => asRecord(input.conflictResolutions).person === "one";

/**
 * Shortens a preview to the answer of the merge. Without a plan for the progress,
 * gamificationProfile stays undefined.
 */
function resultOf({ counts, gamificationPlan: plan }: MergePreview) {
  const gamificationProfile = plan && {
    policy: plan.policy,
    profilesMerged: plan.sources.length,
    sourceXp: plan.sources.map(({ xp }) => xp),
    resultXp: plan.result.xp,
    resultLevel: plan.result.level,
    achievementsCount: plan.result.achievementsCount,
  };
  // These are the preview's counts, taken before the merge: afterwards the belongings have moved
  // and could not be counted on the old cards.
  const moved = { merged: counts.drops, refsMoved: counts.references, factsDeleted: 0 };
  return { ok: true as const, ...moved, conflicts: [], personConflicts: [], gamificationProfile };
}

export const routes = [
  read("GET /api/employees/duplicates", {
    who: isManagement,
    find: noCity,
    reply: ({ world, account }) => ({ ok: true, groups: duplicateGroups(visibleCities(world, account)) }),
  }),
  write("POST /api/employees/merge/preview", {
    ...ofMainCard,
    apply: (call, keep) => ({ ok: true, ...previewMerge(keep, readDrops(call, keep), isOnePerson(call)) }),
  }),
  write("POST /api/employees/merge", {
    ...ofMainCard,
    apply(call, keep) {
      const { previewToken, conflictResolutions } = call.input;
      const use = `${keep.employee.id} ${asText(previewToken)}`;
      // Comes before readDrops, since the drops of a finished merge are no longer among their
      // city's employees.
      const first = resultsOf(call.world).get(use);
      if (first) return first;
      const drops = readDrops(call, keep);
      const preview = previewMerge(keep, drops, isOnePerson(call));
      // The token is a hash of the cards' baselines and the whole preview, so a changed count or
      // conflict makes it stale. So does the answer about one person where it lifts a conflict:
      // the merge has to carry the same answer as the preview that gave the token.
      if (preview.previewToken !== previewToken)
        throw new Refusal(409, "Данные изменились после проверки. Проверь перенос ещё раз", {
          code: "merge_preview_stale",
        });
      if (!preview.canMerge) throw new Refusal(409, "Объединение пока заблокировано", { conflicts: preview.conflicts });
      // Joined progress needs an explicit consent, asked for only when at least two of the cards
      // have progress.
      if (preview.requiresResolution && asRecord(conflictResolutions).photoGamif !== "combine")
        throw new Refusal(422, "Подтверди объединение прогресса");
      mergeCards(call, keep, drops);
      const result = resultOf(preview);
      // Kept only after the merge has gone through, so a refusal above can be followed by another
      // try with the same token.
      resultsOf(call.world).set(use, result);
      return result;
    },
  }),
];
