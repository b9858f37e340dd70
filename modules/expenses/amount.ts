import { ZERO_AMOUNT } from "../../lib/domain/expenses";
import { MAX_AMOUNT } from "../../lib/domain/money";
import type { MoneyRules } from "../../lib/screen/money-field";

/** For the dialog and for a card alike. A minus makes a refund. */
export const AMOUNT_RULES: MoneyRules = {
  zero: ZERO_AMOUNT,
  negative: true,
  max: [MAX_AMOUNT, "Слишком большая сумма"],
};
