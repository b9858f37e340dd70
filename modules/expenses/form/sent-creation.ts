// The new expense that has left and has no answer yet. Should its form be gone by then, with the page or closed by the
// person, the next one begins with it, under the same key: saving it again makes no second record.
import type { ExpenseFields } from "../../../contracts/expenses";
import type { Host } from "../../../contracts/host";
import { actorRefOf } from "../../../lib/domain/identity";
import { asNumber, asRecord, asRecords, asText, asTexts } from "../../../lib/parse";
import { readStoredJson, writeStored, writeStoredJson } from "../../../lib/storage";
import { type Draft, filesOfCreation, type SentCreation } from "./draft";

const KEPT_AS = "tarkel:expense-creation";

type LostFiles = Pick<Draft, "files" | "restoredFiles" | "stagedIds">;

interface LostCreation extends LostFiles, Pick<Draft, "clientKey" | "unanswered"> {
  values: ExpenseFields;
}

export type SentCreations = ReturnType<typeof createSentCreations>;

const noFiles = (): LostFiles => ({ files: [], restoredFiles: [], stagedIds: new Map() });

function parseFields(fields: Record<string, unknown>): ExpenseFields {
  return {
    amount: asNumber(fields.amount),
    date: asText(fields.date),
    comment: asText(fields.comment),
    category: asText(fields.category),
    hiringSourceCode: asText(fields.hiringSourceCode),
    hiringCampaign: asText(fields.hiringCampaign),
  };
}

export function createSentCreations({ state }: Pick<Host, "state">) {
  const stored = () => asRecord(readStoredJson(KEPT_AS));
  const placeOf = ({ city, kind }: Pick<Draft, "city" | "kind">) =>
    JSON.stringify([state.profile && actorRefOf(state.profile), city, kind]);
  /** From the page before this one. What is under way here is nobody else's to send. */
  let lost: Record<string, unknown> = stored();
  /** Only this page still has them. */
  let lostFiles = noFiles();

  function keep(draft: Draft, values: ExpenseFields, unanswered: readonly SentCreation[]) {
    const creation = { place: placeOf(draft), clientKey: draft.clientKey, values, unanswered };
    writeStoredJson(KEPT_AS, creation);
    return creation;
  }

  return {
    leaving(draft: Draft, values: ExpenseFields): void {
      keep(draft, values, [...draft.unanswered, { ...values, beside: draft.beside }]);
    },

    /** It was answered, or the person has given it up. */
    settle({ clientKey }: Draft): void {
      if (stored().clientKey === clientKey) writeStored(KEPT_AS, null);
    },

    offerAgain(draft: Draft, values: ExpenseFields): void {
      lost = keep(draft, values, draft.unanswered);
      const { files, stagedIds } = draft;
      lostFiles = { files, stagedIds, restoredFiles: filesOfCreation(draft, values) };
    },

    takeLost(of: Pick<Draft, "city" | "kind">): LostCreation | undefined {
      const { place, clientKey, values, unanswered } = lost;
      if (place !== placeOf(of)) return undefined;
      const files = lostFiles;
      lost = {};
      lostFiles = noFiles();
      return {
        clientKey: asText(clientKey),
        ...files,
        values: parseFields(asRecord(values)),
        unanswered: asRecords(unanswered).map((sent) => ({ ...parseFields(sent), beside: asTexts(sent.beside) })),
      };
    },
  };
}
