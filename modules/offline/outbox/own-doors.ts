import type { OutboxEntry, OwnKind } from "../../../contracts/outbox";
import type { OwnFields, OwnRows, OwnSection } from "../../../contracts/own-offline";
import { globals } from "../../../lib/globals";

/** How the cabinet reaches the photographer's own sections, which are loaded on first use. */

const own = async () => globals.ownOutboxHooks?.();

export const ownDoors = {
  /** As `fetch`. When the network fails, it answers what the device kept, with `offlineSavedAt`. */
  async readOwn(section: OwnSection, init?: RequestInit): Promise<Response> {
    return (await own())?.read(section, init) ?? fetch(`/api/my/${section}`, init);
  },
  async savedOwn<Section extends OwnSection>(section: Section) {
    return (await own())?.saved(section) ?? null;
  },
  async enqueueOwn<Kind extends OwnKind>(kind: Kind, fields: OwnFields[Kind]): Promise<OutboxEntry> {
    const loaded = await own();
    if (!loaded) throw new Error("Это действие нельзя безопасно сохранить офлайн");
    return loaded.enqueue(kind, fields);
  },
  ownGalleries: async () => (await own())?.galleries() ?? [],
  ownRows: async (): Promise<OwnRows> => (await own())?.rows() ?? { pending: [], confirmed: [] },
  recoverOwnProfile: async (row: OutboxEntry) => (await own())?.recoverProfile(row) ?? false,
};
