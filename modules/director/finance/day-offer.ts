import type { Host } from "../../../contracts/host";

type Field = Pick<HTMLInputElement, "value">;

/**
 * The board stays open for days, and a form that offers the day on which it was opened books today's money into
 * yesterday, or into a month that is over. A chosen date stays, one that is still half typed, too, and so does that of an entry that
 * somebody has begun.
 */
export function offerRunningDay(
  { city, signal }: Pick<Host, "city" | "signal">,
  form: HTMLFormElement,
  date: Field,
  typed: readonly Field[],
  day = city.businessDate,
): () => void {
  let offered = "";

  function offer(): void {
    // A half typed date has no value yet.
    const isChosen = date.value !== offered;
    const isBegun = date.value !== "" && typed.some(({ value }) => value !== "");
    if (!isChosen && !isBegun) date.value = offered = day();
  }

  for (const start of ["focusin", "beforeinput"]) form.addEventListener(start, offer, { signal });
  return offer;
}
