// What changes of the own profile and sign-in stand on when they are proposed without a network. The panes do without it.
import type { Host } from "../../contracts/host";
import { loadSecurityOffline } from "../../lib/net/security-offline";
import { asRecord, asRecords, asText } from "../../lib/parse";

/** A device that many have signed in on lists hundreds of old sign-ins; the newest are those that somebody ends. */
const MOST_SESSIONS = 10;

export function keepProfileGround({ transport }: Host): void {
  transport.request("/api/profile/offline-context", { cache: "no-store" }).catch(() => undefined);
}

async function ownPasskeys({ transport }: Host): Promise<string[]> {
  const reply = asRecord(await (await transport.request("/auth/passkey", { cache: "no-store" })).json());
  return asRecords(reply.keys).map(({ credential_id }) => asText(credential_id));
}

/** One after the other: whatever the person does meanwhile goes first. */
async function primeSecurity(host: Host, sessionIds: readonly string[]): Promise<void> {
  const isCurrent = host.capture();
  const [security, passkeys] = await Promise.all([loadSecurityOffline(), ownPasskeys(host)]);
  const wanted = [
    ["credential", globalThis.TarkelPWA?.actingRef() ?? ""],
    ...sessionIds.slice(0, MOST_SESSIONS).map((id) => ["session", id]),
    ...passkeys.map((id) => ["passkey", id]),
  ];
  for (const [kind = "", target = ""] of wanted) if (target && isCurrent()) await security.prime(kind, target);
}

export function keepSecurityGround(host: Host, sessionIds: readonly string[]): void {
  primeSecurity(host, sessionIds).catch(() => undefined);
}
