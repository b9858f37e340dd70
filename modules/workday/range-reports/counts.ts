/** One number, with whatever words around it. Three digits after a point are thousands to one person and not to another. */
const COUNT = /^\D*?(-?\d+(?:[.,]\d{1,2})?)\D*$/;

/** «1 250» is 1250, «12.6» is 13, «-3» and letters are 0. Nothing for «1.250» or «10-12», which would be a guess. */
export function parseCount(typed: string): number | undefined {
  const text = typed.replace(/\s/g, "");
  if (!/\d/.test(text)) return 0;
  const number = COUNT.exec(text)?.[1];
  return number === undefined ? undefined : Math.max(0, Math.round(Number(number.replace(",", "."))));
}
