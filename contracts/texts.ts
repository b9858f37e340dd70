/**
 * A `texts.ts`: each Russian phrase of its area with the three translations, a row per line.
 *
 *   "Отмена": ["Cancel", "Скасаваць", "Бас тарту"],
 *   "Дата не раньше {0}": ["Not before {0}", …],         {0}, {1}: a value; it is translated too if it is a known text
 *   "{0} {чек|чека|чеков}": ["{0} {check|checks}", …],   {a|b}: the form that the nearest number asks for;
 *                                                        English has two forms, Belarusian three, Kazakh none
 *
 * A phrase is one sentence, or one of the parts between "·": screens join such parts freely, and a confirmation
 * shows its question apart from the rest. A phrase has one row in the whole product, whoever else shows it.
 */
export type TextTable = Readonly<Record<string, readonly [english: string, belarusian: string, kazakh: string]>>;
