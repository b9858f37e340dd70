/*
 * Turns a write that the server has answered into one hiring change and publishes it on a bus
 * looked up by its global name; without the bus nothing is sent. A lead path touches leads and
 * candidates, any other path interviews and plans as well.
 */
import type { HiringChange } from "../../../contracts/hiring-change";
import type { OutboxWrite } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { asRecord, asText } from "../../../lib/parse";

/** Tells the other screens and tabs of a write that has reached the server. */
export function announceChange({ path, body, meta }: OutboxWrite, reply: Reply): void {
  const bus: { publish(change: HiringChange): unknown } | undefined = Reflect.get(globalThis, "TarkelHiringSync");
  const isOfLead = path.startsWith("/api/leads");
  bus?.publish({
    source: "legacy",
    city: asText(body.city),
    resources: isOfLead ? ["leads", "candidates"] : ["interviews", "leads", "candidates", "plans"],
    action: meta.kind === "hiring-create" ? "offline-created" : "offline-changed",
    resourceId: asText(asRecord(isOfLead ? reply.lead : reply.interview).id),
  });
}
