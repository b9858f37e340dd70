/*
 * Puts the owners' table of money writes through the shared tests.
 */
import { testMoneyWrites } from "./money-write";
import { OWNERS_WRITES } from "./owners";

testMoneyWrites(OWNERS_WRITES);
