/** What hangs on a person in some cities, by their titles. */
interface Duties {
  leads: readonly string[];
  /** Whose regional share they get. The city's settings say so, whatever the person's access. */
  earnsIn: readonly string[];
}

/** What whoever takes a role or a city away has to settle next. */
export function leftBehind({ leads, earnsIn }: Duties): string[] {
  return [
    ...(leads.length ? [`Без руководителя останется: ${leads.join(", ")}.`] : []),
    ...(earnsIn.length
      ? [`Доля регионала и дальше пойдёт этому человеку: ${earnsIn.join(", ")}. Смени её получателя в «Назначениях».`]
      : []),
  ];
}
