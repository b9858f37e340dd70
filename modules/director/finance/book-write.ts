// A write that adds money to the books. Its key is kept on the device, so that the same entry, sent again after a lost
// answer, a reload or from another tab, cannot become a second record.
import type { Reply } from "../../../contracts/reply";
import { principalOf } from "../../../lib/domain/identity";
import { readDurable, restoreDurable, writeDurable } from "../../../lib/durable-storage";
import { newClientKey } from "../../../lib/net/client-key";
import { asRecord, asRecords, asText, asTexts, parseJson } from "../../../lib/parse";
import { type CommandHost, type CommandOptions, createCommand } from "../../../lib/screen/command";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { equalsShown, type Listed } from "../../../lib/screen/unheard";

/** What the person reads when an earlier press, of which they never heard, has already made the record. */
export const KNOWN = "Такая запись уже была сохранена. Если это ещё одна, внеси её снова";

const MOST_KEPT = 20;

interface BookWriteOptions<Entry> extends Pick<CommandOptions, "keyField" | "keyHeaders"> {
  path: string;
  name: string;
  /** What makes it the same entry. */
  fields: readonly (keyof Entry)[];
  /** The server answers a repeat with the first reply, but somebody may have voided that record since. */
  isVoided(reply: Reply, entry: Entry): boolean | Promise<boolean>;
  /** The list that shows it. */
  listed(entry: Entry): Listed;
}

export function createBookWrite<Entry extends object>(host: CommandHost, options: BookWriteOptions<Entry>) {
  const { path, name, fields, isVoided, listed, ...keyOptions } = options;
  const command = createCommand(host, { failure: "Ошибка", ...keyOptions });
  /** No preference: those follow the account, and a choice made on another device would take the keys along. */
  const prefix = `tarkel:${name}:pending:v2:`;
  const restored = restoreDurable(prefix);
  const slot = () => prefix + principalOf(host.state.profile ?? {});
  const signatureOf = (entry: Entry) => JSON.stringify(fields.map((field) => entry[field]));
  const attempts = () => asRecords(parseJson(readDurable(slot())));
  const attemptOf = (entry: Entry) => attempts().find(({ signature }) => signature === signatureOf(entry));

  function keep(list: object[]) {
    return writeDurable(slot(), list.length ? JSON.stringify(list.slice(-MOST_KEPT)) : null).kept;
  }

  /** From now on the same values are a new record. */
  function settle(entry: Entry): void {
    if (attemptOf(entry)) void keep(attempts().filter(({ signature }) => signature !== signatureOf(entry)));
  }

  /** `shown` are the figures that the person saw. A repeat names those of the first attempt, as one write has one body. */
  async function record(entry: Entry, shown: object = {}): Promise<{ outcome: Outcome; isKnown: boolean }> {
    await restored;
    const earlier = attemptOf(entry);
    const list = listed(entry);
    const fresh = {
      signature: signatureOf(entry),
      clientKey: `${name}:${newClientKey()}`,
      shown,
      equals: equalsShown(list),
    };
    const attempt = earlier ?? fresh;
    if (!earlier) await keep([...attempts(), attempt]);
    const body = { ...entry, ...asRecord(attempt.shown) };
    const equals = Array.isArray(earlier?.equals) ? asTexts(earlier.equals) : undefined;
    const outcome = await command.send({ path, body, key: asText(attempt.clientKey), listed: { ...list, equals } });
    // A refusal of the sign-in says nothing of an earlier attempt.
    if (isFailed(outcome) && outcome.kind !== "unanswered" && ![401, 403].includes(outcome.status)) settle(entry);
    const isKnown = Boolean(earlier) && outcome.kind === "accepted" && outcome.reply.dedup === true;
    if (!isKnown || !(await isVoided(outcome.reply, entry))) return { outcome, isKnown };
    settle(entry);
    return record(entry, asRecord(attempt.shown));
  }

  return {
    record,
    settle,
    /** The figures of an attempt that got no answer. */
    async shownBefore(entry: Entry): Promise<Record<string, unknown> | undefined> {
      await restored;
      const earlier = attemptOf(entry);
      return earlier && asRecord(earlier.shown);
    },
  };
}
