// What somebody types and the device then keeps must be readable in «Очередь на устройстве»: after a refusal that may be the only
// place that still has it. And while there is a network, nobody is told that their write waits for one. Every module test looks
// for both, whatever it types into whichever form.
import type { OutboxEntry } from "../../contracts/outbox";
import { isIsoDate } from "../../lib/domain/dates";
import { AT_ONCE_MS, hasWaited } from "../../lib/net/waited-writes";
import { intentKey } from "../../modules/offline/outbox/bodies";
import { amountOf, detailsOf, titleOf } from "../../modules/offline/queue/describe";

const OUTBOX = "outbox";

type Field = HTMLInputElement | HTMLTextAreaElement;

const typed = new Map<string, Field>();
const missing = new Set<string>();

const bare = (text: string) => text.toLowerCase().replace(/[\s\u00a0\u202f@.,₽]/g, "");

function heardOf(event: Event): void {
  const field = event.target;
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
  if (["checkbox", "radio", "file"].includes(field.type)) return;
  if (field.value.trim().length > 1) typed.set(field.value.trim(), field);
}

/** It belongs to a choice that was not made. */
const isUnasked = (field: Field) => Boolean(field.form?.checkVisibility()) && !field.checkVisibility();

/** Every text and number in it, whatever it is called. */
function valuesIn(value: unknown): string[] {
  if (value instanceof Blob || value === null) return [];
  return typeof value === "object" ? Object.values(value).flatMap(valuesIn) : [String(value)];
}

/** When each write was first stored; 0 without a network. */
const storedAt = new Map<string, number>();
const vain = new Set<string>();

/** What a message says of a write that waits. One that was refused, or is on its way, waits for something else than the network. */
const WAITS = /^(?!.*(не принят|подтверждения)).*(ожида|ждёт|ждут|связи|появлении сети|отправится)/i;

/**
 * A write that goes out at once has no time to wait, and whoever reads that it does looks for the fault in their phone. Where a
 * test takes the network away or holds an answer back, it may say so.
 */
export function noteMessage(message: string, isHealthy: boolean): void {
  const isNew = [...storedAt].some(([key, at]) => Math.abs(Date.now() - at) < AT_ONCE_MS / 2 && !hasWaited(key));
  if (isHealthy && isNew && WAITS.test(message)) vain.add(message);
}

function look(entry: OutboxEntry): void {
  const key = intentKey(entry.body);
  if (!storedAt.has(key)) storedAt.set(key, navigator.onLine ? Date.now() : 0);
  const { expectedCurrent, expectedNote, ...own } = entry.body;
  const before = new Set(valuesIn(expectedCurrent));
  const values = new Set(valuesIn(own).filter((value) => !before.has(value)));
  const card = [titleOf(entry), amountOf(entry, String), detailsOf(entry)].join(" · ");
  for (const [text, field] of typed) {
    const isSecret = field.type === "password";
    if (!values.has(text) || (!isSecret && isUnasked(field))) continue;
    const shown = isIsoDate(text) ? text.split("-").reverse().join(".") : text;
    const isTold = bare(card).includes(bare(shown));
    if (isTold === isSecret)
      missing.add(
        `${entry.meta.kind} ${entry.body.offlineOperation ?? entry.path}: «${text}» ${isSecret ? "is" : "is not"} in «${card}»`,
      );
  }
}

const { put } = IDBObjectStore.prototype;
IDBObjectStore.prototype.put = function (this: IDBObjectStore, value: unknown, ...key) {
  const entry = value as OutboxEntry;
  if (this.name === OUTBOX && entry.body && entry.meta) look(entry);
  return put.call(this, value, ...key);
};
document.addEventListener("input", heardOf, true);

/** Once a test has ended. */
export function demandAllWasTold(): void {
  const [found, told] = [[...missing], [...vain]];
  for (const memory of [typed, missing, storedAt, vain]) memory.clear();
  if (found.length) throw new Error(`The queue does not say what was typed:\n${found.join("\n")}`);
  if (told.length) throw new Error(`With a network there, a write was said to wait for it:\n${told.join("\n")}`);
}
