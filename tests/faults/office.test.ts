/*
 * Puts the office's table of money writes through the shared tests.
 */
import { testMoneyWrites } from "./money-write";
import { OFFICE_WRITES } from "./office";

testMoneyWrites(OFFICE_WRITES);
