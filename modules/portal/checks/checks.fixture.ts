/*
 * Gives the tests of the checks tab their hands and eyes: opening it, entering a sum, and reading
 * rows, totals and server records. openChecks must come first, since the other helpers look up
 * elements of the mounted page. State lives in the page, the device's storage and the server, not
 * in this module.
 */
import { vi } from "vitest";
import type { PortalChecksReply } from "../../../contracts/portal-checks";
import { findElements } from "../../../lib/dom/elements";
import { writeDurable } from "../../../lib/durable-storage";
import type { InProcessServer } from "../../../server/in-process";
import { mountCabinet } from "../cabinet.fixture";

export const CHECK = { method: "POST", path: "/api/my/check" };
export const INTENT_PREFIX = "tarkel:check:pending:";

/**
 * \s also matches a no-break space, so expected texts can use plain spaces. A missing element
 * gives undefined.
 */
export const textOf = (selector: string) => document.querySelector(selector)?.textContent.replace(/\s+/g, " ").trim();
export const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
export const dialog = () => findElements({ checkDialog: "dialog", checkAmountInput: "input", checkSubmit: "button" });

/**
 * Dropping all but digits turns "11 400 ₽" into 11400.
 */
const amountsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((row) => Number(row.textContent.replace(/\D/g, "")));
export const waitingAmounts = () => amountsOf(".own-check.is-waiting > b");
export const confirmedAmounts = () => amountsOf(".own-check:not(.is-waiting) > b");
export const shownTotal = () => amountsOf("#checkShiftTotal")[0];

export async function openChecks(server?: InProcessServer) {
  const mounted = await mountCabinet("checks", "photographer", { server });
  // A retry button also ends the wait, so a cabinet that could load no list does not run into the
  // timeout.
  await vi.waitUntil(() => confirmedAmounts().length || document.querySelector("#checkNotice [data-error-retry]"), {
    interval: 5,
    timeout: 20_000,
  });
  return mounted;
}

export async function openDialog(): Promise<void> {
  press("#checkAddBtn");
  await vi.waitUntil(() => dialog().checkDialog.open, { interval: 5 });
}

/**
 * Without an amount the field keeps what it holds, which is how a restored sum is repeated.
 */
export function submit(amount?: string): void {
  if (amount !== undefined) dialog().checkAmountInput.value = amount;
  dialog().checkSubmit.click();
}

/**
 * The wait ends when the button is free again, whether the check was confirmed, queued or refused,
 * so the test must look at the outcome itself.
 */
export async function punch(amount?: string): Promise<void> {
  if (!dialog().checkDialog.open) await openDialog();
  submit(amount);
  await vi.waitUntil(() => !dialog().checkSubmit.disabled, { interval: 5, timeout: 20_000 });
}

/** What a full device, or an earlier release, has left in the form. Nobody knows what became of it. */
export function leaveUnconfirmed(server: InProcessServer, amount: number, fields = {}): void {
  const { employeeId, id } = server.account("photographer");
  const owner = { expected_actor: `emp:${employeeId}`, expected_employee_id: employeeId, expected_uid: id };
  const made = { client_key: `unconfirmed-${amount}`, source_event_at: "2026-07-16T15:00:00.000Z" };
  // `fields` are spread last and can replace the moment or the city.
  const envelope = { amount, ...made, ...owner, expected_city: "severogorsk", ...fields };
  writeDurable(INTENT_PREFIX + owner.expected_actor, JSON.stringify(envelope));
  localStorage.setItem(`tarkel:told:${INTENT_PREFIX}${owner.expected_actor}`, made.client_key);
}

/** The amounts that reached the server from the cabinet, oldest first. */
export async function entered(server: InProcessServer): Promise<number[]> {
  const { checks } = (await server.api("photographer").get<PortalChecksReply>("/api/my/checks")).body;
  // Seeded checks carry no client_key and drop out; the reply lists the newest first, hence the
  // reversal.
  return checks.flatMap(({ client_key, amount }) => (client_key ? [amount] : [])).reverse();
}

/** Lets the outbox's delays pass until it is empty. */
export async function drainOutbox(): Promise<void> {
  // Each round moves the clock 20 seconds on. An absent queue gives undefined, not 0, so it does
  // not pass for an empty one.
  const isEmpty = async () => {
    vi.setSystemTime(Date.now() + 20_000);
    await globalThis.TarkelPWA?.flushQueue();
    return (await globalThis.TarkelPWA?.queuedEntries())?.length === 0;
  };
  await vi.waitUntil(isEmpty, { interval: 10, timeout: 20_000 });
}
