/*
 * Opens an inventory for tests as one signed-in person in one city, with readers for its stock,
 * equipment and revision. Each reader asks the server again, so what it returns reflects the
 * changes made before. `command` only builds a body; the test has to send it.
 */
import type { EquipmentReply, InventoryItem, RevisionReply, StockReply } from "../../contracts/inventory";
import type { SignedInProfile } from "../../contracts/profile";
import { actorOf } from "../../lib/domain/offline-actor";
import { startInProcess } from "../in-process";

export const HOME = "severogorsk";

/**
 * Each call starts a new server unless one is passed in; two people on the same stock need to
 * share it.
 */
export function openStock(login = "manager", server = startInProcess(), city = HOME) {
  const api = server.api(login);
  const stock = async (of = city) => (await api.get<StockReply>(`/api/inventory?city=${of}`)).body;
  return {
    server,
    api,
    stock,
    item: async (fits: (item: InventoryItem) => boolean) => {
      const found = (await stock()).items.find(fits);
      if (!found) throw new Error("fixture: no such row");
      return found;
    },
    units: async () => (await api.get<EquipmentReply>(`/api/equipment?city=${city}`)).body,
    revision: async () => (await api.get<RevisionReply>(`/api/inventory/audit?city=${city}`)).body,
    /** A body as the device's outbox sends it. */
    async command(operation: string, key: string, entityKey: string, expectedCurrent: unknown, fields: object) {
      // The actor is taken from the server's own profile of this login, so it matches whoever
      // sends the body. Repeating `key` repeats the `clientKey`.
      const { user } = (await api.get<{ user: SignedInProfile }>("/api/me")).body;
      return {
        offlineProtocol: 3,
        offlineOperation: operation,
        clientKey: `op:key-${key}`,
        entityKey,
        expectedCurrent,
        expectedActor: actorOf(user),
        expectedCity: city,
        ...fields,
      };
    },
  };
}
