import type { OutboxEntry, OutboxWrite, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { pathName } from "../../../lib/domain/offline-catalogue";
import { type Answer, exchange, isSavedCopy, withQuery } from "../../../lib/net/api";
import { server } from "../../../lib/net/direct";
import { manualReviewError } from "../../../lib/net/manual-review";
import { asRecord, asText } from "../../../lib/parse";
import { learnNewGrant } from "../outbox/fence";
import { demandPredecessor } from "./chain";
import { actor, demand, guard, outbox } from "./host";
import { capabilities } from "./leases";

const FINANCE_KINDS: unknown[] = ["payroll", "expenses", "director", "penalty"];

const isGalleryCommand = ({ body }: OutboxWrite) => asText(body.offlineOperation).startsWith("gallery.");

/** For the two commands that take a document out of the view it was read from. */
export function catalogueOfDocuments({ offlineOperation, city }: WriteBody): string | undefined {
  if (offlineOperation !== "document.delete" && offlineOperation !== "document.set_city") return undefined;
  return withQuery("/api/documents/browse", { city: asText(city), pageSize: "1" });
}

function financeContextOf({ expectedCurrent, expectedCity }: WriteBody): string | undefined {
  const { kind, city, id } = asRecord(expectedCurrent);
  const hasUsableId = id === undefined || (typeof id === "string" && id.length <= 240);
  if (!FINANCE_KINDS.includes(kind) || city !== expectedCity || !hasUsableId) return undefined;
  const query = { kind: asText(kind), city: asText(city), ...(id !== undefined && { id: asText(id) }) };
  return withQuery("/api/finance/offline-context", query);
}

/** A command whose reply was lost may have emptied its own source, so some prove their right by another read. */
function verificationPath(write: OutboxWrite): string {
  const { path, body, meta } = write;
  const source = meta.readPath ?? "";
  if (meta.domain === "finance") return financeContextOf(body) ?? source;
  if (isGalleryCommand(write)) {
    return path.startsWith("/api/my/galleries") ? "/api/my/galleries" : "/api/galleries/active?limit=200";
  }
  const duels = "/api/work-day/duels";
  if (body.crossCity === true && pathName(path) === duels && pathName(source) === `${duels}/participants`) {
    return withQuery(duels, { city: asText(body.expectedCity), date: asText(body.date) });
  }
  return catalogueOfDocuments(body) ?? source;
}

/** A saved copy proves nothing, and a server that is out of order says nothing of anybody's rights. */
async function fresh(path: string): Promise<Answer> {
  const answer = await exchange(server, path, { cache: "no-store" });
  if (isSavedCopy(answer)) throw new Error("Нет сети — проверь подключение и повтори");
  const { response, reply } = answer;
  if (reply.receiptUnknown || response.status >= 500)
    throw new Error(reply.error || `Сервер временно недоступен (${response.status})`);
  return answer;
}

const isGood = ({ response, reply }: Answer) => response.ok && reply.ok === true;

function grants(reply: Reply, entry: OutboxEntry): boolean {
  const city = asText(entry.body.expectedCity);
  return capabilities(reply).some(
    (lease) =>
      isCanonicallyEqual(lease.actor, entry.body.expectedActor) &&
      (lease.city === city || (isGalleryCommand(entry) && (lease.actor.cities?.includes(city) ?? true))),
  );
}

/** Before each send: the command before it has arrived, and the server still knows this person with these rights. */
export async function verify(entry: OutboxEntry): Promise<boolean> {
  const holds = guard();
  if (entry.body.previousClientKey) {
    const actions = await outbox().actionsSnapshot();
    demand(holds);
    demandPredecessor(entry, actions);
  }

  const account = await fresh("/api/me");
  demand(holds);
  if (!isGood(account) || !isCanonicallyEqual(actor(asRecord(account.reply.user)), entry.body.expectedActor)) {
    learnNewGrant();
    throw manualReviewError("Аккаунт или права изменились. Предложение сохранено");
  }

  const source = await fresh(verificationPath(entry));
  demand(holds);
  // The source is gone, perhaps by this very command. The server repeats its receipt or refuses; both end the wait.
  if (source.response.status === 404 || (isGood(source) && grants(source.reply, entry))) return true;
  throw manualReviewError("Сервер не подтвердил исходный раздел и протокол. Предложение сохранено");
}
