import type { DomainHooks, OutboxKind, ResourceEngine, WriteHooks } from "../../../contracts/outbox";
import { globals } from "../../../lib/globals";
import { familyOf } from "./kinds";

/**
 * Who answers for a kind of write. The commands' engine belongs to the page. A domain is an entry that offers its name
 * below; calling it loads the entry, so that sending never waits for a screen to be opened.
 */
const DOMAINS = {
  hiring: "hiringOutboxHooks",
  reminders: "reminderOutboxHooks",
  own: "ownOutboxHooks",
  resources: "offlineResources",
} as const;

type Domain = keyof typeof DOMAINS;

function published<Module>(name: string): Module | undefined {
  return Reflect.get(globalThis, name);
}

export function operationsEngine(): (WriteHooks & Pick<ResourceEngine, "bind">) | undefined {
  return published("TarkelOfflineOperations");
}

export function resourceEngine(): ResourceEngine | undefined {
  return published("TarkelOfflineResources");
}

const loaded: Partial<Record<Domain, DomainHooks>> = {};

/** Nothing while the entry cannot be had; the next call tries again. */
export async function loadDomain(domain: Domain): Promise<DomainHooks | undefined> {
  loaded[domain] ??= await globals[DOMAINS[domain]]?.();
  return loaded[domain];
}

function domainOf(kind: OutboxKind | undefined): Domain | undefined {
  if (kind?.startsWith("hiring-")) return "hiring";
  const family = familyOf(kind);
  if (family === "resource") return kind === "operation-command" ? undefined : "resources";
  return family === "personal" ? "reminders" : family === "own" ? "own" : undefined;
}

/** A write that nothing could ever send must not be taken. */
export function hasOwner(kind: OutboxKind): boolean {
  const domain = domainOf(kind);
  return !domain || globals[DOMAINS[domain]] !== undefined;
}

/** The owner's hooks as far as they are in the page. The outbox's own kinds have none. */
export function presentHooks(kind: OutboxKind | undefined): DomainHooks {
  if (kind === "operation-command") return operationsEngine() ?? {};
  const domain = domainOf(kind);
  return (domain && loaded[domain]) ?? {};
}

export async function loadHooks(kind: OutboxKind | undefined): Promise<DomainHooks> {
  const domain = domainOf(kind);
  if (domain) await loadDomain(domain);
  return presentHooks(kind);
}
