// A page that was killed in the middle of a write has told nobody how it ended. The outbox goes on with it, under the
// same key. Otherwise it would wait until the person looks, and a sale is shown nowhere.
import type { Host } from "../../../contracts/host";
import { sumOf } from "../../../lib/domain/money";
import { asText } from "../../../lib/parse";
import { readStored, writeStored } from "../../../lib/storage";
import { CHECK_PATH, checkIntent, SALE_PATH, saleEnvelope, saleIntent } from "./intents";
import { presentOwner } from "./owner";
import { enqueueWrite, queuedWrites } from "./send";

async function resumeCheck(actor: string, city: string | undefined): Promise<void> {
  const envelope = checkIntent.interrupted(actor);
  if (!envelope) return;
  const { amount, client_key, expected_city } = envelope;
  // From the city before a move it can never be delivered: the person has to settle it with their manager.
  const isTaken =
    expected_city === city && (await enqueueWrite({ path: CHECK_PATH, envelope, meta: { kind: "check", amount } }));
  if (!isTaken) checkIntent.markTold(actor, client_key);
}

async function resumeSale(actor: string): Promise<void> {
  const sale = saleIntent.interrupted(actor);
  if (!sale?.items) return;
  const total_minor = sumOf(sale.items, ({ line_total_minor }) => line_total_minor);
  await enqueueWrite({ path: SALE_PATH, envelope: saleEnvelope(sale), meta: { kind: "addon-sale", total_minor } });
}

/** What the outbox holds is over for the form. Earlier releases kept it there, and a page may go before it lets go. */
async function releaseQueued(actor: string): Promise<void> {
  const entries = await Promise.all([CHECK_PATH, SALE_PATH].map(queuedWrites)).catch(() => []);
  for (const { path, body } of entries.flat())
    (path === CHECK_PATH ? checkIntent : saleIntent).clear(actor, asText(body.client_key));
}

/** Earlier releases left such a write to the person, who may have had it entered by hand since. */
function leaveToPerson(actor: string): void {
  const [check, sale] = [checkIntent.interrupted(actor), saleIntent.interrupted(actor)];
  if (check) checkIntent.markTold(actor, check.client_key);
  if (sale) saleIntent.markTold(actor, sale.key);
}

/** Await both intents' `restore` first. */
export async function resumeWrites({ state }: Pick<Host, "state">): Promise<void> {
  const actor = presentOwner()?.expected_actor;
  if (!actor) return;
  const mark = `tarkel:resumes-writes:${actor}`;
  if (!readStored(mark)) {
    leaveToPerson(actor);
    writeStored(mark, "1");
  }
  await Promise.all([resumeCheck(actor, state.profile?.city), resumeSale(actor)]);
  await releaseQueued(actor);
}
