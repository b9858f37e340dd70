/**
 * Walks a page or template tag by tag with `TAG` and collects the text between tags and the
 * attribute values. The `open` stack tells where the walk stands: inside a `data-i18n-skip`
 * element nothing is taken, and directly inside a `VERBATIM` one no text is. Entities are decoded
 * last, so an `&lt;` cannot pass for a tag.
 */
const TAG = /<!--[\s\S]*?-->|<(\/?)([a-z][\w-]*)((?:"[^"]*"|[^">])*)>/g;
const ATTRIBUTE = /([\w-]+)="([^"]*)"/g;
const VOID = new Set(["br", "col", "hr", "img", "input", "link", "meta", "source", "wbr"]);
const VERBATIM = new Set(["script", "style", "code", "pre", "textarea", "title"]);
const ENTITIES: Readonly<Record<string, string>> = { nbsp: " ", amp: "&", lt: "<", gt: ">", quot: '"' };

function decode(text: string): string {
  return text.replace(/&(\w+);/g, (entity, name: string) => ENTITIES[name] ?? entity);
}

/** Each text node and attribute value that translation will meet. A field's `value` is data, never interface. */
export function textsOfMarkup(markup: string): string[] {
  const texts: string[] = [];
  const open: { tag: string; skipped: boolean }[] = [];
  const inSkipped = () => open.some(({ skipped }) => skipped);
  let position = 0;

  for (const { 0: whole, 1: closing, 2: tag, 3: attributes = "", index } of markup.matchAll(TAG)) {
    if (!inSkipped() && !VERBATIM.has(open.at(-1)?.tag ?? "")) texts.push(markup.slice(position, index));
    position = index + whole.length;
    if (!tag) continue;
    if (closing) {
      // Cutting at the match also drops unclosed elements inside it. Without a match, -1 becomes
      // 0, as a negative length would throw.
      open.length = Math.max(
        0,
        open.findLastIndex((element) => element.tag === tag),
      );
      continue;
    }
    open.push({ tag, skipped: /\bdata-i18n-skip\b/.test(attributes) });
    if (!inSkipped()) {
      for (const [, name, value = ""] of attributes.matchAll(ATTRIBUTE)) if (name !== "value") texts.push(value);
      // What stands between the attributes: a template's optional ones.
      texts.push(attributes.replace(ATTRIBUTE, "\n"));
    }
    // A void element's skip mark thus covers its own attributes alone.
    if (VOID.has(tag) || attributes.endsWith("/")) open.pop();
  }
  if (!inSkipped()) texts.push(markup.slice(position));
  return texts.map(decode);
}
