// The one unconfirmed write of its kind that a person has on this device. It is stored before anything is sent.
import { readDurable, restoreDurable, writeDurable } from "../../../lib/durable-storage";
import { asRecord, parseJson } from "../../../lib/parse";
import { readStored, writeStored } from "../../../lib/storage";

interface SlotRules<Intent> {
  prefix: string;
  /** The intent's member that holds its key. */
  keyField: string;
  isValid(stored: unknown, actor: string): stored is Intent;
  /** What the person reads when the stored value is no intent, and when it cannot be stored. */
  invalid: string;
  unsaved: string;
}

export function createIntentSlot<Intent>({ prefix, keyField, isValid, invalid, unsaved }: SlotRules<Intent>) {
  const releases = new EventTarget();
  const refusalKey = (actor: string) => `tarkel:refused:${prefix}${actor}`;

  /** Only the intent with this key: another tab may have stored a newer one. */
  function clear(actor: string, key: string): boolean {
    if (asRecord(parseJson(readDurable(prefix + actor)))[keyField] !== key) return false;
    writeDurable(prefix + actor, null);
    writeStored(refusalKey(actor), null);
    return true;
  }

  return {
    /** Brings back what a killed browser had not yet written to local storage. Await it before the first `read`. */
    restore: () => restoreDurable(prefix),

    /** Throws at a stored value that is no intent, and leaves it untouched. */
    read(actor: string): Intent | undefined {
      const text = readDurable(prefix + actor);
      if (text === null) return undefined;
      const stored = parseJson(text);
      if (!isValid(stored, actor)) throw new Error(invalid);
      return stored;
    },

    /** Throws unless the device holds exactly this intent. An earlier refusal says nothing about the coming attempt. */
    async keep(actor: string, intent: Intent): Promise<void> {
      const text = JSON.stringify(intent);
      const isNew = readDurable(prefix + actor) === null;
      writeStored(refusalKey(actor), null);
      const { stored, kept } = writeDurable(prefix + actor, text);
      const isHeld = (await kept) || stored;
      const readBack = readDurable(prefix + actor);
      if (isHeld && readBack === text) return;
      if (isNew && readBack === text) writeDurable(prefix + actor, null);
      throw new Error(unsaved);
    },

    clear,

    /** The server has the write. A form that shows it for a repeat must hear of that, or it would be entered twice. */
    confirm(actor: string, key: string): void {
      clear(actor, key);
      releases.dispatchEvent(new CustomEvent("confirmed", { detail: key }));
    },

    onConfirmed(signal: AbortSignal, listener: (key: string) => void): void {
      releases.addEventListener("confirmed", (event) => event instanceof CustomEvent && listener(event.detail), {
        signal,
      });
    },

    /** The server has said no, so it does not have the write, and the person may put another in its place. */
    markRefused: (actor: string, key: string) => void writeStored(refusalKey(actor), key),
    isRefused: (actor: string, key: string) => readStored(refusalKey(actor)) === key,
  };
}
