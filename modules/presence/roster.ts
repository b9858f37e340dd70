/*
 * Turns the raw list of a heartbeat answer into typed entries and fills in pictures received
 * earlier. The reader remembers who still lacks a picture, and the next ping asks for those, so
 * read and neededAvatars take turns. rosterKey then tells whether a redraw is needed.
 */
import type { PresenceEntry } from "../../contracts/presence";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";

const AVATARS_PER_PING = 30;

/**
 * Fields are read one by one, so unknown ones are dropped. An editing mark without a slotId
 * becomes null, and lastSeen is a whole number not below 0.
 */
function parseEntry(entry: Record<string, unknown>): PresenceEntry {
  const { slotId, field } = asRecord(entry.editing);
  const avatar = asText(entry.avatar);
  return {
    uid: asText(entry.uid),
    name: asText(entry.name),
    avatar: avatar.startsWith("data:image/") ? avatar : "",
    av: asText(entry.av),
    route: asText(entry.route),
    routeLabel: asText(entry.routeLabel),
    city: asText(entry.city),
    day: asText(entry.day),
    editing: asText(slotId) ? { slotId: asText(slotId), field: asText(field) } : null,
    roleLabel: asText(entry.roleLabel).trim(),
    workStatusLabel: asText(entry.workStatusLabel).trim() || asText(entry.shiftLabel).trim(),
    lastSeen: Math.max(0, Math.round(asNumber(entry.lastSeen))),
  };
}

/** Pictures travel only on request: a list names each one's version, and the page keeps what it was sent. */
export function createRosterReader() {
  const pictures = new Map<string, Pick<PresenceEntry, "av" | "avatar">>();
  let lacking: string[] = [];

  // Stores a picture that came along, then looks it up by version. A kept picture of another
  // version is not used, so the entry stays without one and is asked for.
  function withPicture(entry: PresenceEntry): PresenceEntry {
    if (entry.avatar) pictures.set(entry.uid, { av: entry.av, avatar: entry.avatar });
    const kept = pictures.get(entry.uid);
    return entry.av && kept?.av === entry.av ? { ...entry, ...kept } : entry;
  }

  return {
    read(active: unknown): PresenceEntry[] {
      const entries = asRecords(active).map(parseEntry).map(withPicture);
      lacking = entries.filter(({ av, avatar }) => av && !avatar).map(({ uid }) => uid);
      return entries;
    },
    // With 45 lacking, the first 30 are asked for, and the other 15 once those have arrived.
    neededAvatars: () => (lacking.length ? lacking.slice(0, AVATARS_PER_PING) : undefined),
  };
}

/** Equal for two lists that look the same, in whatever order: time passing alone redraws nothing. */
export function rosterKey(entries: readonly PresenceEntry[]): string {
  // The picture counts only as present or absent, which keeps long data texts out of the key; a
  // new version still shows through av.
  return entries
    .map((entry) => JSON.stringify({ ...entry, avatar: entry.avatar !== "", lastSeen: 0 }))
    .sort()
    .join("|");
}

export function plainName(name: string): string {
  return name.trim().replace(/^@/, "").trim();
}
