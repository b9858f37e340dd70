type Named<Part> = Part extends readonly (infer Name)[] ? Name : Part;

type Lacking<Item, Parts extends readonly unknown[]> = [Exclude<keyof Item, Named<Parts[number]>>] extends [never]
  ? unknown
  : { lacks: Exclude<keyof Item, Named<Parts[number]>> };

/**
 * Gives back the names of a record's fields, alone or in groups. The compiler refuses a list that lacks one, so what goes by
 * such a list takes in every new field.
 */
export const everyFieldOf =
  <Item>() =>
  <const Parts extends readonly (keyof Item | readonly (keyof Item)[])[]>(parts: Parts & Lacking<Item, Parts>): Parts =>
    parts;
