// From a change to the record where it lives.
import type { AuditEvent } from "../../contracts/history";
import type { Host } from "../../contracts/host";
import { cityCodeOf } from "../../lib/domain/audit/display";
import { businessDateOf } from "../../lib/domain/audit/subject";
import { asRecord } from "../../lib/parse";
import { enterCity } from "../../lib/screen/enter-city";

/**
 * Enters the city first and looks for the record afterwards; if the city could not be entered, it
 * gives false and reveals nothing.
 */
export async function openSource(host: Host, event: AuditEvent): Promise<boolean> {
  const { cities } = host.state;
  const target = asRecord(event.target);
  // «#today» and «today» mean the same route, and a missing one leads to today. Only that route
  // takes the working date along.
  const route = String(target.route ?? "").replace(/^#/, "") || "today";
  const date = route === "today" ? businessDateOf(event, cities) : undefined;
  if (!(await enterCity(host, cityCodeOf(event, cities), route, date))) return false;
  // `||` lets an empty type or id in the target fall back to the event's own, not just a missing
  // one.
  const kind = String(target.entityType || event.entity);
  return host.reveal(route, { kind, id: String(target.entityId || event.entity_id) });
}
