// The new expenses that have left and have no answer yet. Should their form be gone by then, with the page or closed by the
// person, the next ones begin with them, one after the other, under the same key: saving them again makes no second record.
import type { ExpenseFields } from "../../../contracts/expenses";
import type { Host } from "../../../contracts/host";
import { actorRefOf } from "../../../lib/domain/identity";
import { durableKeys, readDurable, restoreDurable, writeDurable } from "../../../lib/durable-storage";
import { asNumber, asRecord, asRecords, asText, asTexts, parseJson } from "../../../lib/parse";
import { type CityBook, type Draft, filesOfCreation, type SentCreation } from "./draft";

const KEPT_AS = "tarkel:expense-creation";

type LostFiles = Pick<Draft, "files" | "restoredFiles" | "stagedIds">;

interface LostCreation extends LostFiles, Pick<Draft, "clientKey" | "unanswered"> {
  values: ExpenseFields;
  /** The next form begins with another one. */
  hasNext: boolean;
}

export type SentCreations = ReturnType<typeof createSentCreations>;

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
  const placeOf = ({ city, kind }: CityBook) =>
    JSON.stringify([state.profile && actorRefOf(state.profile), city, kind]);
  const nameOf = (clientKey: string) => `${KEPT_AS}:${clientKey}`;
  /** One that turns out to be typed over an earlier expense gets a key of its own, and leaves the place that it had. */
  const places = new WeakMap<Draft, string>();
  /** Where they are kept, the oldest first. What is under way here is nobody else's to send. */
  let lost: readonly string[] = [];
  /** Those that this page has sent, with the files that only it still has. */
  const own = new Map<string, LostFiles | undefined>();

  /** From the pages before this one. */
  function findLost(): void {
    const known = [...lost, ...own.keys()];
    lost = [...lost, ...durableKeys(KEPT_AS).filter((name) => !known.includes(name))];
  }
  findLost();
  void restoreDurable(KEPT_AS).then(findLost);

  function keep(draft: Draft, values: ExpenseFields, unanswered: readonly SentCreation[], files?: LostFiles): string {
    const { clientKey } = draft;
    const name = nameOf(clientKey);
    own.set(name, files);
    writeDurable(name, JSON.stringify({ place: placeOf(draft), clientKey, values, unanswered }));
    if (places.has(draft) && places.get(draft) !== name) drop(draft);
    places.set(draft, name);
    return name;
  }

  const stored = (name: string) => asRecord(parseJson(readDurable(name)));
  const lostOf = (book: CityBook) => lost.filter((name) => stored(name).place === placeOf(book));

  function drop(draft: Draft): void {
    const name = places.get(draft) ?? nameOf(draft.clientKey);
    if (readDurable(name) !== null) writeDurable(name, null);
  }

  return {
    leaving(draft: Draft, values: ExpenseFields): void {
      keep(draft, values, [...draft.unanswered, { ...values, beside: draft.beside }]);
    },

    /** It was answered, or the person has given it up. */
    settle: drop,

    offerAgain(draft: Draft, values: ExpenseFields): void {
      const { files, stagedIds, unanswered } = draft;
      const restoredFiles = filesOfCreation(draft, values);
      lost = [...lost, keep(draft, values, unanswered, { files, stagedIds, restoredFiles })];
    },

    hasLost: (book: CityBook) => lostOf(book).length > 0,

    takeLost(book: CityBook): LostCreation | undefined {
      const [name, ...others] = lostOf(book);
      if (!name) return undefined;
      const { clientKey, values, unanswered } = stored(name);
      const files = own.get(name) ?? { files: [], restoredFiles: [], stagedIds: new Map() };
      lost = lost.filter((each) => each !== name);
      // Where an earlier release has kept its only one.
      if (name === KEPT_AS) writeDurable(name, null);
      own.set(nameOf(asText(clientKey)), undefined);
      return {
        hasNext: others.length > 0,
        clientKey: asText(clientKey),
        ...files,
        values: parseFields(asRecord(values)),
        unanswered: asRecords(unanswered).map((sent) => ({ ...parseFields(sent), beside: asTexts(sent.beside) })),
      };
    },
  };
}
