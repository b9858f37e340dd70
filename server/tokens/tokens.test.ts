/*
 * Runs one key through making, repeating, listing and revoking, and looks both at the replies and
 * at the records behind them.
 */
import { expect, test } from "vitest";
import type { ApiTokenReply, ApiTokensReply } from "../../contracts/api-tokens";
import { sha256Of } from "../ground/bytes";
import { startInProcess } from "../in-process";
import { tokensOf } from "./routes";

const PATH = "/api/admin/tokens";

test("a secret is answered once and kept as a hash; the repeat of a lost reply gets a new one for the same key", async () => {
  const { api, world } = startInProcess();
  const make = () => api("owner").post<ApiTokenReply>(PATH, { name: "Табло", clientKey: "one" });
  // One after the other, since the second call must find the record of the first by its author and
  // `clientKey`.
  const [lost, arrived] = [await make(), await make()];
  expect(lost.body.secret).not.toBe(arrived.body.secret);
  // One hash in the list proves two things: the repeat added no second record, and the first
  // secret no longer matches.
  expect(tokensOf(world).map(({ secretHash }) => secretHash)).toEqual([sha256Of(arrived.body.secret)]);
  const list = await api("owner").get<ApiTokensReply>(PATH);
  expect(list.body.items).toEqual([arrived.body.item]);
  expect(JSON.stringify([list.body, tokensOf(world)])).not.toContain(arrived.body.secret);
  await api("owner").post(`${PATH}/${arrived.body.item.id}/revoke`);
  expect(tokensOf(world)).toEqual([]);
});
