// What waits carries the rights and cities that its person had when they made it. Once these have changed, all that they may
// still send is stamped anew; a write for a city that was taken away keeps its old stamps, and with them stays behind.
import type { OutboxEntry, ScopedConfirmation } from "../../../contracts/outbox";
import { canonicalJson, isCanonicallyEqual } from "../../../lib/canonical-json";
import { actorOf, areScopesOfOnePerson, mayActIn } from "../../../lib/domain/offline-actor";
import { asText } from "../../../lib/parse";
import { actingProfile, actingRef, type Profile } from "./fence";
import { familyOfRow } from "./kinds";
import { resourceEngine } from "./owners";
import { canWriteScoped, commandActor } from "./rights";
import { OFFLINE } from "./state";

/** The reason of a refusal that ends with the city's return. */
export const CITY_WITHDRAWN = "Доступ к городу изменён. Запись сохранена на устройстве";

/** Another text after every change of the person or their rights; empty while nobody acts. */
export function presentStamps(): string {
  const scope = resourceEngine()?.scope() ?? "";
  return OFFLINE.paused || !actingRef() ? "" : canonicalJson([actingRef(), scope, commandActor()]);
}

function ofFormerScope(former: string | undefined): string | undefined {
  const resources = resourceEngine();
  const scope = resources?.scope() ?? "";
  const isFormer = former !== undefined && former !== scope && areScopesOfOnePerson(former, scope);
  return isFormer && resources?.canWrite() ? scope : undefined;
}

function stampedResource(entry: OutboxEntry, profile: NonNullable<Profile>): OutboxEntry | undefined {
  const { body, meta } = entry;
  const personalScope = ofFormerScope(meta.personalScope);
  const cities = [body.expectedCities ?? body.expectedCity ?? body.city].flat().map(asText);
  if (!personalScope || !cities.every((city) => mayActIn(profile, city))) return undefined;
  const stamp = body.expectedActor !== undefined && { expectedActor: actorOf(profile) };
  return { ...entry, body: { ...body, ...stamp }, meta: { ...meta, personalScope } };
}

/** The entry as its person would make it now; nothing where it is that already, or has to stay behind. */
export function stampedAnew(entry: OutboxEntry): OutboxEntry | undefined {
  const profile = actingProfile();
  if (!profile) return undefined;
  const family = familyOfRow(entry);
  if (family === "resource") return stampedResource(entry, profile);
  if ((family !== "cities" && family !== "shift") || !canWriteScoped(profile, entry)) return undefined;
  const { body, status, lastError } = entry;
  const expectedActor = commandActor();
  const isStale = body.expectedActor !== undefined && !isCanonicallyEqual(body.expectedActor, expectedActor);
  const isBack = status === "failed" && lastError === CITY_WITHDRAWN;
  if (!isStale && !isBack) return undefined;
  return {
    ...entry,
    ...(isStale && { body: { ...body, expectedActor } }),
    ...(isBack && { status: "pending", lastError: "", nextRetryAt: 0 }),
  };
}

/** What waits behind a proven write still has to find it. */
export function keptAnew(row: ScopedConfirmation): ScopedConfirmation | undefined {
  const personalScope = familyOfRow(row) === "resource" ? ofFormerScope(row.personalScope) : undefined;
  return personalScope ? { ...row, personalScope } : undefined;
}
