interface Named {
  id: string;
  name: string;
}

/**
 * What a creation without an answer has made, once the server has said that it arrived: the one record of that name which
 * the form did not know when it was opened.
 */
export function arrivedSince<Row extends Named>(
  known: readonly string[],
  present: readonly Row[],
  name: string | undefined,
): Row | undefined {
  const [found, another] = present.filter((row) => row.name === name && !known.includes(row.id));
  return another ? undefined : found;
}
