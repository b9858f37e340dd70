import type { FinanceReceiptsRequest } from "../../contracts/receipts";
import type { AppState } from "../../contracts/state";
import { dottedDate } from "../../lib/domain/dates";
import { receiptActor, receiptEndpoint, uploadKey } from "../../lib/domain/receipts";
import { receiptScope } from "../../lib/screen/files/kept-receipts";

const TITLES = { shipment: "Чеки отправки", regional: "Чеки выплаты регионалу", director: "Чеки выплаты РегДиру" };

export type ReceiptsRecord = ReturnType<typeof recordOf>;

/** The record that a request is about, with all that it left unsaid. */
export function recordOf(request: FinanceReceiptsRequest, state: AppState) {
  const { city = "", date = "", kind = "shipment", endpoint } = request;
  const actor = receiptActor(state);
  const params: Record<string, string> = request.params ?? { city, date, ...(kind !== "shipment" && { kind }) };
  const cityTitle = state.cities.find(({ code }) => code === city)?.title ?? city;
  return {
    actor,
    city,
    kind,
    params,
    path: endpoint ?? receiptEndpoint(kind),
    scope: receiptScope(actor, endpoint ?? kind, params),
    /** Only a day's payment has a card that shows its upload. */
    uploadKey: endpoint ? undefined : uploadKey({ actor, city, date, kind }),
    title: request.title ?? TITLES[kind],
    subtitle: request.subtitle ?? [cityTitle, date && dottedDate(date)].filter(Boolean).join(" · "),
  };
}
