/** Names one intent to the server, or one message to the other tabs. A page that is not served securely has no `randomUUID`. */
export function newClientKey(): string {
  return crypto.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`;
}
