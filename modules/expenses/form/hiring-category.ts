const HIRING_WORD = /^(найм|рекрут|ваканс|агронабор$)/;
const PEOPLE_WORD = /^(фотограф|сотруд|кандидат|персонал|штат|команд|работник|стажер)/;

/** «Набор» is hiring by itself or beside people; beside anything else it is a kit of things. */
export function isHiringExpenseCategory(category: string): boolean {
  const spelling = category.toLowerCase().replaceAll("ё", "е");
  const words: string[] = spelling.match(/[a-zа-я\d]+/g) ?? [];
  if (words.some((word) => HIRING_WORD.test(word))) return true;
  return words.includes("набор") && (words.length === 1 || words.some((word) => PEOPLE_WORD.test(word)));
}
