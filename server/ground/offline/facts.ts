// For proposals that are made on a baseline of the whole city, such as its expenses. Each is outdated only if its own fact has
// changed: a new expense does not stop the approval of another one.
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { asRecord } from "../../../lib/parse";
import type { RequestCall } from "../call";
import { conflict } from "../conflict";
import type { Marks } from "./chain";

/** For a write's `guard`, with `marks` that hold the same facts. A direct write is not held to them. */
export function demandSameFact(
  call: RequestCall,
  marks: Marks,
  name: string,
  message = "Запись изменена на сервере. Сверь данные и повтори",
): void {
  if (call.body.offlineProtocol === undefined) return;
  const expected = asRecord(asRecord(call.body.expectedCurrent).facts)[name];
  if (call.chain.trail(name, marks[name]).some((value) => isCanonicallyEqual(value, expected))) return;
  throw conflict(message);
}
