// Keys for other programs. This server only keeps them: nothing here can be asked by one.
import type { ApiToken, ApiTokenReply, ApiTokensReply } from "../../contracts/api-tokens";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { randomHex, sha256Of } from "../ground/bytes";
import { readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { newId, removeWhere, worldRecords } from "../ground/records";
import { managesUsers, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { utcTime } from "../ground/world";

interface TokenRecord extends ApiToken {
  /** Long and random, so one plain hash is enough. */
  secretHash: string;
  /** Of the write that made it, with its author. */
  intent: string;
}

export const tokensOf = worldRecords("tokens.tokens", (): TokenRecord[] => []);

const trail = auditTrail<TokenRecord>({
  entity: "api_token",
  right: managesUsers,
  describe: ({ id, name }) => ({ id, city: null, fields: { name }, target: { route: "settings", recordLabel: name } }),
});

const view = ({ secretHash: _secret, intent: _intent, ...token }: TokenRecord): ApiToken => token;

export const routes = [
  read("GET /api/admin/tokens", {
    who: managesUsers,
    find: noCity,
    reply: ({ world }): ApiTokensReply => ({ ok: true, items: tokensOf(world).map(view).reverse() }),
  }),
  write("POST /api/admin/tokens", {
    who: managesUsers,
    find: noCity,
    // A kept reply would keep the secret. A repeat means that it never arrived, so the same key gets a new one.
    ignoresKey: true,
    apply(call): ApiTokenReply {
      const { world, account, input } = call;
      const name = readText(input.name, "Название", 60).trim();
      if (!name) throw new Refusal(422, "Назови, для чего этот ключ");
      const secret = `tarkel_${randomHex(24)}`;
      const sealed = { secretHash: sha256Of(secret), ending: secret.slice(-4) };
      const intent = `${account.id}|${asText(input.clientKey)}`;
      const known = input.clientKey ? tokensOf(world).find((token) => token.intent === intent) : undefined;
      if (known) {
        Object.assign(known, sealed);
        return { ok: true, item: view(known), secret };
      }
      const [createdAt, createdBy] = [utcTime(world.now()), account.fullName];
      const token: TokenRecord = { id: newId(world), name, createdAt, createdBy, intent, ...sealed };
      tokensOf(world).push(token);
      trail.created(call, token, { action: "api_token.create" });
      return { ok: true, item: view(token), secret };
    },
  }),
  write("POST /api/admin/tokens/:id/revoke", {
    who: managesUsers,
    find({ world, input }) {
      const token = tokensOf(world).find(({ id }) => id === input.id);
      if (!token) throw new Refusal(404, "Этот ключ уже отозван");
      return { city: null, token };
    },
    apply(call, { token }) {
      removeWhere(tokensOf(call.world), (one) => one === token);
      trail.removed(call, token, { action: "api_token.revoke" });
      return { ok: true };
    },
  }),
];
