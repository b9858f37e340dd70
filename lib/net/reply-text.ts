// A busy day is a hundred kilobytes and comes every few seconds, mostly as it came before. The screen and the
// offline stores all want it: it is decoded once for them, and nobody parses a text that they have just parsed.

const texts = new WeakMap<Response, Promise<string>>();

/** The body's text, leaving the body itself unread for whoever comes next. */
export function peekText(response: Response): Promise<string> {
  const text = texts.get(response) ?? response.clone().text();
  texts.set(response, text);
  return text;
}

/** For the body's last reader. */
export function takeText(response: Response): Promise<string> {
  return texts.get(response) ?? response.text();
}

/** Answers the very same value for a text that is among the last few. Nobody may change that value. */
export function createTextMemo<Value>(size: number): (text: string, make: () => Value) => Value {
  let known: { text: string; value: Value }[] = [];
  return (text, make) => {
    const entry = known.find((each) => each.text === text) ?? { text, value: make() };
    known = [entry, ...known.filter((each) => each !== entry)].slice(0, size);
    return entry.value;
  };
}
