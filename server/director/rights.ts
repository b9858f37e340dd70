import { isApprover, isNetworkObserver, type Right } from "../ground/rights";

/** Every director's read. A write asks `isApprover`, and refuses observers by itself. */
export const readsDirectorBoard: Right = (account) => isApprover(account) || isNetworkObserver(account);
