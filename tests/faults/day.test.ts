/*
 * Hands the writes of a working day to the shared money-write tests.
 */
import { DAY_WRITES } from "./day";
import { testMoneyWrites } from "./money-write";

testMoneyWrites(DAY_WRITES);
