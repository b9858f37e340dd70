import { Refusal } from "../ground/http";
import { type Found, isApprover } from "../ground/rights";
import { type Accepted, type Route, write } from "../ground/route";
import type { Write } from "../ground/writes";

/** A write of the board: an approver's. The request was understood, so what is wrong with a field is a 422. */
export function directorWrite<Subject extends Found, Reply extends Accepted, Prepared = undefined>(
  address: Parameters<typeof write>[0],
  declared: Omit<Write<Subject, Reply, Prepared>, "who">,
): Route {
  return write<Subject, Reply, Prepared>(address, {
    ...declared,
    who: isApprover,
    apply(call, found, prepared) {
      try {
        return declared.apply(call, found, prepared);
      } catch (error) {
        throw error instanceof Refusal && error.status === 400 ? new Refusal(422, error.message, error.fields) : error;
      }
    },
  });
}
