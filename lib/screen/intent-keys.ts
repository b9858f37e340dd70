/** The key of one intent: the same content sent again carries the same key until the server has settled it. */
import { canonicalJson } from "../canonical-json";
import { DAY_MS } from "../durations";
import { newClientKey } from "../net/client-key";
import { asNumber, asRecord, asText, parseJson } from "../parse";
import { readSession, readStored, writeSession, writeStored } from "../storage";

export interface KeyOptions {
  /** A session-storage key under which unsettled keys outlive a reload. It holds digests, never what was typed. */
  keepAs?: string;
  /** In local storage instead. A phone that ends an installed app ends its session, and what was typed comes back. */
  keepOnDevice?: boolean;
  /** After this time the same content is a new intent: a second customer's equal sum, say. A day by default. */
  keyLifeMs?: number;
  /**
   * For what is made one at a time. Other values after a lost answer mostly correct that record, so they carry its key:
   * if it has arrived, the server says so instead of making a second one. Then they are a new intent.
   */
  isOneRecord?: boolean;
}

interface Intent {
  clientKey: string;
  fingerprint: string;
  createdAt: number;
}

/** As JSON every file is the same empty object. */
function describeFile(_name: string, member: unknown): unknown {
  if (member instanceof File) return [member.name, member.size, member.lastModified];
  return member instanceof Blob ? [member.type, member.size] : member;
}

/** FNV-1a over the code units of the canonical text. */
export function fingerprintOf(content: unknown): string {
  const text = canonicalJson(parseJson(JSON.stringify(content, describeFile)));
  let hash = 0x811c9dc5;
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193);
  return `fnv1a-${(hash >>> 0).toString(16).padStart(8, "0")}-${text.length}`;
}

function parseIntent(value: unknown): Intent {
  const { clientKey, fingerprint, createdAt } = asRecord(value);
  return { clientKey: asText(clientKey), fingerprint: asText(fingerprint), createdAt: asNumber(createdAt) };
}

/** A slot is one thing that is written to. It remembers its newest intent only: after A, B, the next A is new. */
export function createIntentKeys({ keepAs, keepOnDevice, keyLifeMs = DAY_MS, isOneRecord }: KeyOptions) {
  const intents = new Map<string, Intent>();
  const [read, write] = keepOnDevice ? [readStored, writeStored] : [readSession, writeSession];
  const stored = () => (keepAs ? asRecord(parseJson(read(keepAs))) : {});
  const intentOf = (slot: string) => intents.get(slot) ?? parseIntent(stored()[slot]);

  function remember(slot: string, intent: Intent | undefined): void {
    if (intent) intents.set(slot, intent);
    else intents.delete(slot);
    if (keepAs) write(keepAs, JSON.stringify({ ...stored(), [slot]: intent }));
  }

  return {
    keyFor(slot: string, fingerprint: string): string {
      const known = intentOf(slot);
      // A clock that was set back must not make a key live longer.
      const isAlive = known.clientKey && Math.abs(Date.now() - known.createdAt) < keyLifeMs;
      if (isAlive && (isOneRecord || known.fingerprint === fingerprint)) return known.clientKey;
      const clientKey = newClientKey();
      remember(slot, { clientKey, fingerprint, createdAt: Date.now() });
      return clientKey;
    },
    release(slot: string, clientKey: string): void {
      if (intentOf(slot).clientKey === clientKey) remember(slot, undefined);
    },
  };
}
