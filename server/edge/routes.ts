// What a device asks to learn whether the backup route reaches the CRM. It does so from another address and without its
// cookie, so there is no sign-in, and nothing here is about anybody.
import type { CrmHealthReply, EdgeHealthReply } from "../../contracts/app-updates";
import type { Http } from "../ground/http";
import { withoutSignIn } from "../ground/route";

function tellAnybody(http: Http, reply: EdgeHealthReply | CrmHealthReply): Response {
  return http.json(reply, 200, { "Access-Control-Allow-Origin": "*", "Cache-Control": "no-store" });
}

export const routes = [
  withoutSignIn("GET /edge-health", (http) => tellAnybody(http, { ok: true, edge: "yandex-api-gateway" })),
  withoutSignIn("GET /api/v1/health", (http) =>
    tellAnybody(http, { ok: true, data: { service: "tarkel-operations", db: "up" } }),
  ),
];
